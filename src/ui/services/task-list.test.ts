/*
 * Checks how runs of one app are folded into a single row, and how the list is ordered and
 * updated, with tasks whose short names hold both app and time.
 */
import type { Task } from '#shared/records/task';

import { latestTasks, withTask } from './task-list';

/** A task "a2" is a run of the app "a", changed in the second minute. */
function task(name: string, change: Partial<Task> = {}): Task {
  // Takes the name apart by letters: 'a3' gives app 'a' and the time 00:03.
  const [app = '', minute = ''] = name;
  const time = `2026-01-01T00:0${minute}:00.000Z`;
  return { id: name, input: { appId: app }, createdAt: time, updatedAt: time, ...change } as Task;
}
/**
 * Without an input there is no app, so the id makes the group.
 */
const own = (name: string, change?: Partial<Task>) => task(name, { input: null, ...change });
const ids = (tasks: readonly Task[]) => tasks.map(({ id }) => id);

it.each([
  ['keeps the latest run of each app, newest first', [task('a1'), own('x2'), task('a3')], 'a3 x2'],
  [
    'keeps the order of what is equally new',
    [task('a1'), own('x2'), own('y2'), task('a2')],
    'x2 y2 a2',
  ],
  [
    'groups by the names of apps only',
    [own('x1', { input: { appId: '' } }), own('y2', { input: { appId: 7 } })],
    'y2 x1',
  ],
  [
    'places a task that never changed by its creation',
    [own('x1'), own('y2', { updatedAt: '' })],
    'y2 x1',
  ],
  ['drops what is missing', [null, own('x1')], 'x1'],
  ['takes no list as an empty one', undefined, ''],
])('%s', (_rule, tasks, expected) => {
  expect(ids(latestTasks(tasks)).join(' ')).toBe(expected);
});

it('shows the run of an app that changed last, however old it is', () => {
  const tasks = [task('a3'), own('x2')];
  // 'a3' goes although it is newer, because the changed run takes its app's row. 'x2' then comes
  // before 'a1'.
  expect(ids(withTask(tasks, task('a1')))).toEqual(['x2', 'a1']);
  expect(ids(withTask(tasks, own('x4')))).toEqual(['x4', 'a3', 'x2']);
  expect(withTask(tasks, own('x2', { name: 'new' }))[1]?.name).toBe('new');
});
