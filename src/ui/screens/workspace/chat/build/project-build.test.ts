/*
 * Checks against a fake bridge that a waiting project is read again once a request of the agent is
 * resolved. The fake takes its answer from a variable, so the new status reaches the signal only
 * if the event leads to another read.
 */
import { TestBed } from '@angular/core/testing';

import { IPC, IPC_EVENTS } from '#shared/channels';

import { installFakeBridge } from '../../../../services/window-bridge.fixture';
import { ProjectBuild } from './project-build';

describe('ProjectBuild', () => {
  it('no longer waits once the question of the agent is answered', async () => {
    const bridge = installFakeBridge();
    let status = 'waiting';
    bridge.answer(IPC.project.state, () => ({ status, specs: [] }));
    bridge.answer(IPC.project.get, () => ({ id: 'P1' }));
    bridge.answer(IPC.agent.pendingRequests, () => []);
    TestBed.configureTestingModule({ providers: [ProjectBuild] });
    const build = TestBed.inject(ProjectBuild);
    build.follow('P1', 'T1');
    await vi.waitFor(() => expect(build.state()?.status).toBe('waiting'));

    // Set before the event, as the read that follows it takes its answer from here.
    status = 'building';
    bridge.tell(IPC_EVENTS.agentRequestResolved, { id: 'R1', scopeId: 'P1' });
    await vi.waitFor(() => expect(build.state()?.status).toBe('building'));
    bridge.remove();
  });
});
