/*
 * Checks the rules by which conversations are chosen, named, trimmed, paged and deleted. The
 * active conversation is the one changed last, so the tests fake the date and move it by hand
 * where order matters. Where the clock stands still, the order of insertion decides.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { useTemporaryDatabase } from '../database.fixture';
import { assistantRepo } from './assistant-repo';

useTemporaryDatabase();

// Only Date is faked and it starts at 0; other timers stay real.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: 0 }));
afterEach(() => void vi.useRealTimers());

const titleOf = (id: string) => assistantRepo.getSession(id)?.title;

test('there is always a conversation, and the one last changed is active', () => {
  expect(assistantRepo.list()).toEqual([]);
  const first = assistantRepo.ensureActiveSession();
  expect(first).toMatchObject({ title: 'New Chat', isPinned: false, contextKind: null });

  vi.advanceTimersByTime(1000);
  const context = { kind: 'app', id: 'AP1' } as const;
  const second = assistantRepo.createSession(' Plans ', '/work', context);
  expect(second).toMatchObject({ title: 'Plans', projectPath: '/work', contextKind: 'app' });
  // No conversation is named, so the message goes to the second one, which changed last.
  expect(assistantRepo.add('assistant', 'Hi').sessionId).toBe(second.id);

  vi.advanceTimersByTime(1000);
  // Adding to the first conversation makes it the active one again, which is why list() then
  // returns this message alone.
  const message = assistantRepo.add('user', 'Back', first.id, 'TK1');
  expect(message).toMatchObject({ role: 'user', content: 'Back', taskId: 'TK1' });
  expect(assistantRepo.list()).toEqual([message]);
  expect(() => assistantRepo.add('user', 'Lost', 'none')).toThrow();
});

test('the first message of the user names a conversation, unless the user did', () => {
  const { id } = assistantRepo.createSession();
  assistantRepo.add('assistant', 'Welcome', id);
  expect(titleOf(id)).toBe('New Chat');
  // The text is trimmed, then its 60 letters are cut to the 45 that a title may have. The greeting
  // before it left the title alone because it came from the assistant.
  assistantRepo.add('user', `  ${'a'.repeat(60)} `, id);
  assistantRepo.add('user', 'Second', id);
  assistantRepo.nameSessionIfUnnamed(id, 'Third');
  expect(titleOf(id)).toBe('a'.repeat(45));

  // A blank title falls back to 'New Chat', which counts as unnamed, so the conversation can be
  // named once more below.
  expect(assistantRepo.updateSession(id, { title: ' ', isPinned: true })).toMatchObject({
    title: 'New Chat',
    isPinned: true,
  });
  assistantRepo.nameSessionIfUnnamed(id, ' ');
  expect(titleOf(id)).toBe('New Chat');
  assistantRepo.nameSessionIfUnnamed(id, 'Run of an app');
  expect(titleOf(id)).toBe('Run of an app');
  expect(assistantRepo.updateSession('none', { title: 'x' })).toBeNull();
});

test('a conversation keeps its newest 200 messages', () => {
  const { id } = assistantRepo.createSession();
  // A message in another conversation shows that trimming stays within the one being written to.
  const other = assistantRepo.add('user', 'other', assistantRepo.createSession().id);
  // Writes 201 messages, '0' to '200', so exactly the first is dropped. All have the same time, so
  // their order rests on the rowid.
  for (let n = 0; n <= 200; n++) assistantRepo.add('assistant', String(n), id);

  const messages = assistantRepo.listMessages(id);
  expect([messages.length, messages[0]?.content, messages.at(-1)?.content]).toEqual([
    200,
    '1',
    '200',
  ]);
  expect(assistantRepo.listMessages(other.sessionId ?? '')).toEqual([other]);
});

test('pinned conversations come first, page by page', () => {
  for (const title of ['a', 'b', 'c', 'd']) {
    vi.advanceTimersByTime(1000);
    const { id } = assistantRepo.createSession(title);
    if (title === 'b') assistantRepo.updateSession(id, { isPinned: true });
  }
  const titles = (limit: number, offset?: number) => {
    const { sessions, total, hasMore } = assistantRepo.listSessions(limit, offset);
    return [sessions.map(({ title }) => title).join(''), total, hasMore];
  };
  // The order is b as the pinned one, then d, c, a from newest to oldest, cut into pages of two.
  expect(titles(2)).toEqual(['bd', 4, true]);
  expect(titles(2, 2)).toEqual(['ca', 4, false]);
  // A limit of 0 is raised to 1 and an offset of -1 to 0.
  expect(titles(0, -1)).toEqual(['b', 4, true]);
});

test('a conversation can be emptied or deleted, and all of them at once', () => {
  const [kept, gone] = [assistantRepo.createSession(), assistantRepo.createSession()];
  for (const { id } of [kept, gone]) assistantRepo.add('user', 'x', id);
  // With an id, only the messages go; the conversation stays with the title its first message gave
  // it.
  assistantRepo.clear(kept.id);
  expect([assistantRepo.listMessages(kept.id), titleOf(kept.id)]).toEqual([[], 'x']);
  assistantRepo.deleteSession(gone.id);
  expect(assistantRepo.listMessages(gone.id)).toEqual([]);
  assistantRepo.clear();
  expect(assistantRepo.listSessions().total).toBe(0);
});
