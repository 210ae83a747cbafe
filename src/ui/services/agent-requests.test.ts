/*
 * Checks the list of waiting requests against a fake bridge: one request is there from the start,
 * and events, claims and answers then change what is pending or unclaimed.
 */
import { TestBed } from '@angular/core/testing';

import type { AgentRequest } from '#shared/agent/requests';

import { AgentRequestService } from './agent-requests';
import { installFakeBridge } from './window-bridge.fixture';

const request = (id: string, scopeId = 'T1') => ({ id, scopeId }) as AgentRequest;

describe('AgentRequestService', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let requests: AgentRequestService;

  beforeEach(async () => {
    bridge = installFakeBridge();
    // This has to be in place before `start`, which asks for the waiting requests at once and does
    // not wait for them; hence the polling below.
    bridge.answer('agent:pendingRequests', () => [request('R1')]);
    requests = TestBed.inject(AgentRequestService);
    requests.start();
    requests.start();
    await vi.waitFor(() => expect(requests.pending()).toHaveLength(1));
  });
  afterEach(() => bridge.remove());

  const ids = (list: readonly AgentRequest[]) => list.map(({ id }) => id);

  it('follows what agents ask and what is answered elsewhere', () => {
    bridge.tell('event:agent-request', request('R2'));
    bridge.tell('event:agent-request', request('R1'));
    // R1 told again replaces the earlier one and moves to the end, so no id appears twice.
    expect(ids(requests.pending())).toEqual(['R2', 'R1']);
    bridge.tell('event:agent-request-resolved', { id: 'R2', scopeId: 'T1' });
    expect(ids(requests.pending())).toEqual(['R1']);
    expect(bridge.payloadsOf('agent:pendingRequests')).toHaveLength(1);
  });

  it('leaves a scope to its screens until the last one has closed', () => {
    // Duplicates and the empty id are dropped, so this claim counts once for T1. With the other it
    // makes 2; releasing it twice takes away only 1, and T1 stays claimed.
    const releaseOne = requests.claim(['T1', 'T1', '']);
    const releaseOther = requests.claim(['T1']);
    releaseOne();
    releaseOne();
    expect(requests.unclaimed()).toEqual([]);
    releaseOther();
    expect(ids(requests.unclaimed())).toEqual(['R1']);
  });

  it('sends an answer once, and keeps the request when that fails', async () => {
    bridge.answer('agent:answerRequest', () => {
      throw new Error('Busy.');
    });
    const first = requests.answer({ requestId: 'R1', decision: 'approve' });
    // The first answer is marked as in flight before its first await, so this one returns false
    // without sending.
    expect(await requests.answer({ requestId: 'R1', decision: 'approve' })).toBe(false);
    await expect(first).rejects.toThrow('Busy.');
    expect(ids(requests.pending())).toEqual(['R1']);
    expect(requests.inFlight().size).toBe(0);

    bridge.answer('agent:answerRequest', () => ({ answered: false }));
    // False here means the request was over already, and it is dropped all the same. Only the
    // failed call and this one reached the bridge.
    expect(await requests.answer({ requestId: 'R1', skipped: true })).toBe(false);
    expect(requests.pending()).toEqual([]);
    expect(bridge.payloadsOf('agent:answerRequest')).toHaveLength(2);
  });
});
