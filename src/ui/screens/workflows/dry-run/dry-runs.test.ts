/*
 * Drives the service through a fake bridge that answers the IPC channels and records what was
 * sent. Each test opens a workflow with one step whose fixture is already stored, then saves,
 * previews or edits and looks at both the payloads and the state kept for the step. Trials are
 * found by step id within the current workflow, which is what the last two tests rest on.
 */
import { TestBed } from '@angular/core/testing';

import type { WorkflowStep } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { WorkflowAgents } from '../agents/workflow-agents';
import { WorkflowEditing } from '../editing/workflow-editing';
import { editedWorkflow } from '../editing/workflow-editing.fixture';
import { DryRuns } from './dry-runs';

describe('DryRuns', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => (bridge = installFakeBridge()));
  afterEach(() => bridge.remove());

  const set = sampleStep('s', 'VARIABLE_SET', { key: 'total', value: '1' });
  // The pinned 7 differs from the '1' of the answer below, so a test can tell a kept pin from a
  // new one.
  const stored = { input: { message: 'May' }, results: {}, pinnedOutput: { total: 7 } };
  const answer = { mode: 'executed', status: 'succeeded', outputs: { total: '1' }, logs: [] };

  async function open(step: WorkflowStep = set) {
    // Keyed by step id, so a step passed to open needs the id 's', or the wait below would time
    // out.
    bridge.answer('workflow:debugList', () => ({ s: stored }));
    // Echoes the fixture that was sent, so the service goes on with just what it saved.
    bridge.answer('workflow:debugSave', (payload) => Object(payload).fixture);
    TestBed.configureTestingModule({ providers: [DryRuns, WorkflowAgents, WorkflowEditing] });
    const workflow = editedWorkflow([step]);
    TestBed.inject(WorkflowEditing).connect(workflow);
    const dryRuns = TestBed.inject(DryRuns);
    // Runs the effect that asks for the fixtures of the connected workflow.
    TestBed.tick();
    // The fixtures arrive later than the tick; without this wait a test could save before the
    // pinned output is known.
    await vi.waitFor(() => expect(dryRuns.hasFixture(step)).toBe(true));
    return { workflow, dryRuns };
  }

  it.each([
    ['[]', 'Debug context must be a JSON object.'],
    ['{"results": []}', 'Debug context results must be a JSON object.'],
    ['{"input": 1}', 'Debug context input must be a JSON object.'],
  ])('refuses to save %s', async (text, summary) => {
    const { dryRuns } = await open();
    dryRuns.setDebugDraft(set, text);
    await dryRuns.saveDebugFixture(set);
    expect(dryRuns.previewFor(set)).toEqual({ status: 'fail', summary });
    // The text is parsed before the call is made, so a bad one never reaches the bridge.
    expect(bridge.payloadsOf('workflow:debugSave')).toEqual([]);
  });

  it('keeps the pinned output of a step when its data is saved', async () => {
    const { dryRuns } = await open();
    // A null input is taken as left out and becomes {}, whereas the 1 in the table above is
    // refused.
    dryRuns.setDebugDraft(set, '{"input": null, "results": {"a": 1}}');
    await dryRuns.saveDebugFixture(set);
    expect(bridge.payloadsOf('workflow:debugSave')).toEqual([
      {
        workflowId: 'sample',
        stepId: 's',
        fixture: { input: {}, results: { a: 1 }, pinnedOutput: { total: 7 } },
      },
    ]);
  });

  it('runs a step without leave to reach outside, and pins what it gave', async () => {
    bridge.answer('workflow:debugPreview', () => answer);
    const { dryRuns, workflow } = await open();
    await dryRuns.runPartialPreview(set);
    expect(bridge.payloadsOf('workflow:debugPreview')).toEqual([
      {
        workflow: workflow.value(),
        stepId: 's',
        context: { input: { message: 'May' }, results: {} },
      },
    ]);
    const outputs = dryRuns.previewFor(set)?.outputs;
    // Given outputs win over the stored pin, so { total: '1' } takes the place of { total: 7 }.
    await dryRuns.saveDebugFixture(set, outputs);
    expect(bridge.payloadsOf('workflow:debugSave')).toMatchObject([
      { fixture: { pinnedOutput: { total: '1' } } },
    ]);
    // The message about the save replaces the whole preview, and the outputs go with it.
    expect(dryRuns.previewFor(set)?.outputs).toBeUndefined();
  });

  it('sends nothing for a step that fails the check, which then follows its edits', async () => {
    const broken = sampleStep('s', 'HTTP_REQUEST', { method: 'GET', url: '' });
    const { dryRuns } = await open(broken);
    await dryRuns.runPartialPreview(broken);
    expect(bridge.payloadsOf('workflow:debugPreview')).toEqual([]);
    expect(dryRuns.dryRunFor(broken)?.status).toBe('fail');
    // Another object with the same id: the step still counts as tested, and the check runs afresh
    // on the new inputs.
    const mended = { ...broken, inputs: { method: 'GET', url: 'https://example.com' } };
    expect(dryRuns.dryRunFor(mended)?.errors).toEqual([]);
  });

  it('drops what comes for a workflow that has given way to another', async () => {
    // Held open so that the workflow can change while the preview is under way.
    const reply = Promise.withResolvers<unknown>();
    bridge.answer('workflow:debugPreview', () => reply.promise);
    const { dryRuns, workflow } = await open();
    const running = dryRuns.runPartialPreview(set);
    // The other workflow has a step 's' too, so it must have no fixtures, or hasFixture would be
    // true on its account.
    bridge.answer('workflow:debugList', () => ({}));
    workflow.open(sampleWorkflow([set], { id: 'other' }));
    TestBed.tick();
    reply.resolve(answer);
    await running;
    // The run began under 'sample' and ended under 'other', so its answer is not stored for the
    // step of the same id.
    expect(dryRuns.previewFor(set)).toBeUndefined();
    expect(dryRuns.hasFixture(set)).toBe(false);
  });
});
