/*
 * Checks how the answer to a request is kept in a task's chat, first as an interim text and then
 * as the final one, and how the chat is told back as a transcript. No agent runs: the tests call
 * the functions in the order of a session, with states made by hand. The last test covers the
 * merging of files by name.
 */
import { beforeEach, expect, test } from 'vitest';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { taskRepo } from '../../database/repos/task-repo';
import { vibeRepo } from '../../database/repos/vibe-repo';
import { beginAnswer, isAtWork, keepAnswer, keepProgress } from './chat-history';
import { mergeByName } from './request-files';
import { formatRecentTaskTranscript } from './transcript';

useTemporaryDatabase();

beforeEach(() => {
  taskRepo.create({ id: 'TK1', name: 'Page', workflowId: 'WF1', status: 'COMPLETED' });
});

test('tells what was said, and how each request ended', () => {
  expect(formatRecentTaskTranscript('TK1')).toBe('No previous vibe messages.');
  vibeRepo.add('TK1', 'user', ' Add a\nLOGIN ');
  // Case, line breaks and outer spaces do not count in the comparison, so the message is taken for
  // the current request and left out.
  expect(formatRecentTaskTranscript('TK1', 'add a login')).toBe('');

  // About 21,000 characters, far over the 8000 that a message may have, so the oldest lines must
  // go while the ending stays whole.
  const logs = Array.from({ length: 99 }, (_, index) => `[edit] ${index} -- ${'x'.repeat(200)}`);
  const end = '[success] Done. -- Three ideas:\n1. A menu\n2. A search';
  keepAnswer('Add a login', {
    taskId: 'TK1',
    status: 'done',
    message: '',
    logs: [...logs, end],
    events: [],
  });
  const answer = vibeRepo.list('TK1').at(-1)?.content ?? '';
  expect(answer.length).toBeLessThanOrEqual(8000);
  expect(answer.endsWith(end)).toBe(true);
  expect(formatRecentTaskTranscript('TK1', 'Add a login')).toBe(
    `Previous assistant outcome (historical): ${end}`,
  );

  vibeRepo.add('TK1', 'user', 'y'.repeat(1500));
  expect(formatRecentTaskTranscript('TK1')).toMatch(
    /\n\nPrevious user request \(historical\): y{1000}\.\.\.$/,
  );
});

test('keeps the way back of a long run, and what was done when it is cut off', () => {
  const wayBack = '[tool] Workspace snapshot created. -- Git commit 1234567';
  const logs = Array.from({ length: 100 }, () => `[edit] Changed file -- ${'x'.repeat(200)}`);
  const state = { taskId: 'TK1', status: 'done', message: '', logs, events: [] } as const;
  beginAnswer('TK1', ['[status] Preparing.', wayBack]);
  keepProgress(state);
  const [early] = vibeRepo.list('TK1');
  expect(early && isAtWork(early)).toBe(true);
  // The status line before the snapshot is not kept. The way back is put in front although the
  // state's own logs no longer contain it.
  expect(early?.content).toMatch(/^\[tool\] Workspace [^]*\n\[edit\] [^]*\n\[error\] Orvane ended/);

  keepAnswer('Add a login', state);
  const [answer, ...others] = vibeRepo.list('TK1');
  expect(others).toEqual([]);
  expect(answer?.content.startsWith(`${wayBack}\n[edit]`)).toBe(true);
  expect(answer?.content.length).toBeLessThanOrEqual(8000);
});

test('lets a new file take the place of one of its name, and loses none', () => {
  const file = (name: string, size: number) => ({ name, size });
  // The new b takes the place of the first b only. The second b keeps its place, and c, which
  // matches nothing, goes to the end.
  expect(
    mergeByName([file('a', 1), file('b', 1), file('b', 2)], [file('c', 3), file('b', 3)]),
  ).toEqual([file('a', 1), file('b', 3), file('b', 2), file('c', 3)]);
});
