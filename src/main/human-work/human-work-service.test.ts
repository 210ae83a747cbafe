/*
 * Runs the approval service against a temporary database while only Date is faked, so the time
 * stands still until a test advances it. Most tests open an item through one helper, act on it
 * through the service and read the stored result back with list or get. Some prepare tasks and
 * attachments through their repos, and the last one writes the stored JSON directly.
 */
import { beforeEach, expect, it, vi } from 'vitest';

import type { HumanWorkPriority } from '#shared/records/human-work';

import { useTemporaryDatabase } from '../database/database.fixture';
import { settingsRepo } from '../database/repos/settings-repo';
import { taskAttachmentRepo } from '../database/repos/task-attachment-repo';
import { taskRepo } from '../database/repos/task-repo';
import { humanWorkService } from './human-work-service';

useTemporaryDatabase();

/**
 * Both the fake clock and the due dates start from this moment, which keeps dates exactly
 * comparable.
 */
const NOW = Date.parse('2026-01-01T12:00:00.000Z');
const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();

// Timers other than Date stay real. Vitest calls the returned function after each test, so no fake
// date leaks into the next one.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  return () => vi.useRealTimers();
});

/**
 * The title carries outer spaces and a null character on purpose: what gets stored is 'Release'.
 */
const ask = (taskId: string, more = {}) =>
  humanWorkService.ensureApproval({
    taskId,
    title: ' Release\0 ',
    description: 'Go on?',
    dueAt: inMinutes(60),
    ...more,
  });

// Ten minutes on, the late items of low and normal priority have become high. All three late ones
// then rank 10 - 5 = 5 and share a due date, so they keep their stored order, newest first.
it('sorts by urgency and escalates what was left lying, once', () => {
  const priorities: HumanWorkPriority[] = ['low', 'normal', 'high', 'urgent'];
  for (const priority of priorities) {
    ask(priority, { priority });
    ask(`${priority}, late`, { priority, escalationAt: inMinutes(10) });
  }
  ask('done');
  humanWorkService.resolveTask('done', 'approved', 'Fine');
  vi.advanceTimersByTime(10 * 60_000);
  expect(humanWorkService.list().map(({ taskId, priority }) => [taskId, priority])).toEqual([
    ['urgent, late', 'urgent'],
    ['urgent', 'urgent'],
    ['high, late', 'high'],
    ['normal, late', 'high'],
    ['low, late', 'high'],
    ['high', 'high'],
    ['normal', 'normal'],
    ['low', 'low'],
    ['done', 'normal'],
  ]);
  const [escalated] = humanWorkService.list();
  expect(escalated).toMatchObject({ title: 'Release', assignee: 'Unassigned', escalated: true });
  // Lowering the priority afterwards must hold: the item stays marked as escalated, so the next
  // list does not raise it again.
  expect(humanWorkService.update(escalated?.id ?? '', { priority: 'low' }).priority).toBe('low');
  expect(humanWorkService.list().find(({ id }) => id === escalated?.id)?.priority).toBe('low');
});

it('takes up again what an interrupted run asked, and ends what nobody waits for', () => {
  const item = ask('TK1');
  humanWorkService.comment(item.id, { content: 'Looking' });
  const chosen = { assignee: 'Anna', priority: 'high', dueAt: inMinutes(6000) } as const;
  humanWorkService.update(item.id, chosen);
  // The repeated question asks for 60 minutes, but the 6000 that somebody chose end later and win.
  const again = ask('TK1');
  expect(again).toMatchObject({ ...chosen, id: item.id, comments: [{ content: 'Looking' }] });
  // Another description makes it another question, so the first item is cancelled and a new one
  // opened.
  const other = ask('TK1', { description: 'Delete everything?' });
  expect(other.id).not.toBe(item.id);
  expect(humanWorkService.get(item.id)?.status).toBe('cancelled');

  // Due at this very moment counts as past, hence expired; the item of TK1 still had an hour and
  // is cancelled.
  const due = ask('TK2', { dueAt: inMinutes(0) });
  humanWorkService.reconcileActiveTasks(['TK3']);
  expect(humanWorkService.get(due.id)?.status).toBe('expired');
  expect(humanWorkService.get(other.id)?.status).toBe('cancelled');
  // Even an empty patch is refused, because the status is checked before the patch is looked at.
  expect(() => humanWorkService.update(due.id, {})).toThrow('Resolved work items cannot be');
});

it('keeps what a run asked that has not come back to it after a restart', () => {
  taskRepo.create({ id: 'TK1', name: 'Release', workflowId: 'w', status: 'QUEUED' });
  const { id } = ask('TK1');
  // No run is active, yet the queued task keeps its item until its status says that it is over.
  humanWorkService.reconcileActiveTasks([]);
  expect(humanWorkService.get(id)?.status).toBe('pending');
  taskRepo.update('TK1', { status: 'CANCELLED' });
  humanWorkService.reconcileActiveTasks([]);
  expect(humanWorkService.get(id)?.status).toBe('cancelled');
});

it('refuses dates that make no sense', () => {
  const { id } = ask('TK1', { escalationAt: inMinutes(30) });
  expect(() => ask('TK2', { dueAt: 'soon' })).toThrow('Work item due date is invalid.');
  // Escalation at the same minute as the due date is refused too.
  expect(() => ask('TK2', { escalationAt: inMinutes(60) })).toThrow('before the due date');
  // The new due date is checked against the stored escalation at 30 minutes, not only against what
  // the patch contains.
  expect(() => humanWorkService.update(id, { dueAt: inMinutes(20) })).toThrow('before the due');
  const update = { dueAt: inMinutes(20), escalationAt: null, assignee: ' ' };
  expect(humanWorkService.update(id, update)).toMatchObject({ ...update, assignee: 'Unassigned' });
});

it('takes comments with evidence from the same task only', () => {
  for (const id of ['TK1', 'TK2']) {
    taskRepo.create({ id, name: id, workflowId: 'WF1', status: 'PAUSED' });
  }
  const file = { name: 'a.txt', mimeType: 'text/plain', size: 1, kind: 'text', textContent: 'x' };
  const [mine, foreign] = ['TK1', 'TK2'].map((taskId) =>
    taskAttachmentRepo.create(taskId, { ...file, kind: 'text' }),
  );
  const { id } = ask('TK1');
  // Comments are still taken after the item is resolved.
  humanWorkService.resolveTask('TK1', 'approved');
  expect(() =>
    humanWorkService.comment(id, { content: 'See', evidenceIds: [foreign?.id ?? ''] }),
  ).toThrow('Evidence must belong to the linked task.');
  expect(() => humanWorkService.comment(id, { content: ' ' })).toThrow('Add a comment');
  const { evidence } = humanWorkService.comment(id, { evidenceIds: [mine?.id ?? ''] });
  expect(evidence).toEqual([expect.objectContaining({ id: mine?.id, name: 'a.txt' })]);
  expect(evidence[0]).not.toHaveProperty('textContent');
  // With the one above, that makes 101 comments. The oldest drops out, but the evidence it cited
  // stays with the item.
  for (let count = 1; count <= 100; count++) humanWorkService.comment(id, { content: `${count}` });
  const item = humanWorkService.get(id);
  expect(item?.comments).toHaveLength(100);
  expect(item?.evidence).toHaveLength(1);
});

it('keeps the last 500 items, and loses none to a damaged neighbour', () => {
  const { id } = ask('TK1');
  const key = 'workflow.human-work.v1';
  const [item] = JSON.parse(settingsRepo.get(key) ?? '');
  // With the damaged entry, 501 entries are stored. It is filtered out before the cut, so all 500
  // good ones remain.
  const old = Array.from({ length: 499 }, (_, index) => ({ ...item, id: `${index}` }));
  settingsRepo.set(key, JSON.stringify([{ id: 'damaged' }, item, ...old]));
  expect(humanWorkService.list()).toHaveLength(500);
  // The new item goes to the front and pushes out the last one, whose id is 498.
  ask('TK2');
  expect(humanWorkService.get('498')).toBeNull();
  expect(humanWorkService.get(id)).not.toBeNull();
});
