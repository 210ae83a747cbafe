import { beforeEach, expect, it, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';
import { sampleStep } from '#shared/workflow/samples';

import { eventBus } from '../core/event-bus';
import { useTemporaryDatabase } from '../database/database.fixture';
import { handler } from '../steps/control/human-approval';
import { sampleContext } from '../step-kit/step-context.fixture';
import {
  listPendingWorkflowApprovals,
  requestWorkflowApproval,
  resolveWorkflowApprovalGate,
  updateWorkItem,
} from './approval-gate';
import { humanWorkService } from './human-work-service';

useTemporaryDatabase();

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

const { signal } = new AbortController();

/** The one gate that is open, once everything that could open has. */
async function openGate() {
  await vi.advanceTimersByTimeAsync(0);
  const [gate, ...others] = listPendingWorkflowApprovals();
  if (!gate || others.length > 0) throw new Error('There is not one open gate.');
  return gate;
}

it('opens the gates of a task one after the other, and answers only the one that was seen', async () => {
  const first = requestWorkflowApproval('TK1', 'First?', signal);
  const leaving = new AbortController();
  const left = requestWorkflowApproval('TK1', 'Never?', leaving.signal);
  const second = requestWorkflowApproval('TK1', 'Second?', signal, 60_000);
  const seen = await openGate();
  expect(seen.message).toBe('First?');
  leaving.abort();
  expect(await left).toMatchObject({ reason: 'cancelled' });

  await vi.advanceTimersByTimeAsync(1000);
  expect(resolveWorkflowApprovalGate(seen, true, 'Fine')).toBe(true);
  expect(await first).toEqual({ approved: true, reason: 'user', note: 'Fine' });
  const next = await openGate();
  expect(next).toMatchObject({ message: 'Second?', expiresAt: Date.now() + 60_000 });
  expect(resolveWorkflowApprovalGate(seen, true)).toBe(false);
  expect(await openGate()).toEqual(next);
  expect(humanWorkService.get(seen.workItemId)).toMatchObject({
    status: 'approved',
    comments: [{ author: 'Local reviewer', content: 'Fine' }],
  });
  expect(resolveWorkflowApprovalGate(next, false)).toBe(true);
  expect(await second).toMatchObject({ approved: false, reason: 'rejected' });
});

it('ends when nobody answers in time, or the run ends', async () => {
  const published = vi.spyOn(eventBus, 'publish');
  const late = requestWorkflowApproval('TK1', 'Go?', signal, 1000, { escalationMs: 1000 });
  const run = new AbortController();
  const cancelled = requestWorkflowApproval('TK2', 'Go?', run.signal);
  await vi.advanceTimersByTimeAsync(0);
  const [{ workItemId = '' } = {}] = listPendingWorkflowApprovals();
  run.abort();
  await vi.advanceTimersByTimeAsync(1000);
  expect(await late).toEqual({ approved: false, reason: 'timeout' });
  expect(await cancelled).toEqual({ approved: false, reason: 'cancelled' });
  expect(humanWorkService.get(workItemId)).toMatchObject({ status: 'expired', escalationAt: null });
  expect(listPendingWorkflowApprovals()).toEqual([]);
  const resolved = IPC_EVENTS.workflowApprovalResolved;
  expect(published).toHaveBeenCalledWith(resolved, { taskId: 'TK1', reason: 'timeout' });
  expect(published).toHaveBeenCalledWith(resolved, { taskId: 'TK2', reason: 'cancelled' });

  published.mockClear();
  expect(await requestWorkflowApproval('TK3', 'Go?', run.signal)).toEqual(await cancelled);
  expect(published).not.toHaveBeenCalled();
});

it('waits until the due date that somebody chose', async () => {
  const answer = requestWorkflowApproval('TK1', 'Go?', signal, 1000);
  const { workItemId } = await openGate();
  const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString();
  expect(() => updateWorkItem(workItemId, { dueAt: inSeconds(0) })).toThrow('still to come');
  const days = 40;
  updateWorkItem(workItemId, { dueAt: inSeconds(days * 86_400) });
  await vi.advanceTimersByTimeAsync((days - 1) * 86_400_000);
  expect((await openGate()).workItemId).toBe(workItemId);
  await vi.advanceTimersByTimeAsync(86_400_000);
  expect(await answer).toMatchObject({ reason: 'timeout' });
});

it.each<[onReject: string, approved: boolean, failure: string | undefined]>([
  ['fail', true, undefined],
  ['fail', false, 'Workflow rejected by human review: Ship Oslo? — reviewer note: "Why"'],
  ['skip-remaining', false, 'Workflow cancelled'],
  ['Continue', false, undefined],
])('with onReject %s and approved %s a step ends with %s', async (onReject, approved, failure) => {
  const results: Record<string, unknown> = { city: 'Oslo' };
  const messages: unknown[] = [];
  const context = sampleContext(results, undefined, {
    setTaskMessage: (message) => void messages.push(message),
  });
  const inputs = { message: 'Ship {{ results.city }}?', onReject, priority: 'high' };
  const done = handler.execute(sampleStep('Review', 'HUMAN_APPROVAL', inputs), context).then(
    () => undefined,
    (error: Error) => error.message,
  );
  const gate = await openGate();
  expect(humanWorkService.get(gate.workItemId)).toMatchObject({
    title: 'Sample: Review',
    priority: 'high',
  });
  resolveWorkflowApprovalGate(gate, approved, 'Why');
  expect(await done).toBe(failure);
  expect(results).toMatchObject({ approved, approvedNote: 'Why' });
  expect(messages).toEqual(['Waiting for approval: Ship Oslo?', null]);
});

it('fails a step that nobody answered', async () => {
  const step = sampleStep('Review', 'HUMAN_APPROVAL', { message: 'Go?', timeoutMinutes: '0.5' });
  const done = handler.execute(step, sampleContext());
  const expected = expect(done).rejects.toThrow('Workflow approval timed out after 0.5min: Go?');
  await vi.advanceTimersByTimeAsync(30_000);
  await expected;
});
