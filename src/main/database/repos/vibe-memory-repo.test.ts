/*
 * Checks the notes kept for a project and the messages of a chat. Notes are stored one faked
 * second apart, which makes their order by time certain; the chat messages are added without
 * moving the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { useTemporaryDatabase } from '../database.fixture';
import { type VibeMemoryInput, vibeMemoryRepo } from './vibe-memory-repo';
import { vibeRepo } from './vibe-repo';

useTemporaryDatabase();

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-01-01') });
});
afterEach(() => {
  vi.useRealTimers();
});

/** Stores a note a second after the one before. */
function store(memory: Partial<VibeMemoryInput> = {}) {
  // The clock moves before storing, so the first note of a test is dated 00:00:01.
  vi.advanceTimersByTime(1000);
  return vibeMemoryRepo.upsert({ projectKey: 'p', title: 'Title', content: 'Text', ...memory });
}

test('a note is cut to size, and one stored again keeps what the input does not name', () => {
  const first = store({ title: ` ${'t'.repeat(200)}`, kind: 'fact', pinned: true, taskId: 'task' });
  // Kind and pin are not named and stay, but a missing taskId is stored as null. The blank title
  // falls back to 'Vibe memory'.
  const second = store({ id: first.id, title: ' ', content: ` ${'c'.repeat(7000)}` });

  expect(first.title).toBe('t'.repeat(160));
  expect(second).toEqual({
    ...first,
    taskId: null,
    title: 'Vibe memory',
    content: 'c'.repeat(6000),
    updatedAt: '2026-01-01T00:00:02.000Z',
  });
  expect(vibeMemoryRepo.getById(first.id)).toEqual(second);
  expect(() => store({ content: ' \n' })).toThrow('Memory content is required.');
});

test('pinned notes come first and are never pruned', () => {
  const pinned = [store({ pinned: true }), store({ pinned: true })];
  const others = Array.from({ length: 70 }, () => store());
  const elsewhere = store({ projectKey: 'q' });

  expect(vibeMemoryRepo.list('p', { limit: 3 })).toEqual([pinned[1], pinned[0], others[69]]);
  // Of the 70 unpinned notes the latest 60 stay, so others[0] to others[9] go. With the two pinned
  // ones that leaves 62, and others[10] comes last.
  vibeMemoryRepo.prune('p');
  expect(vibeMemoryRepo.list('p')).toHaveLength(62);
  expect(vibeMemoryRepo.list('p').at(-1)).toEqual(others[10]);
  expect(vibeMemoryRepo.list('q')).toEqual([elsewhere]);
});

test('a chat reads in the order in which it was written', () => {
  // All three messages fall on the same faked instant, so their time cannot tell their order.
  const said = ['Hello', 'Hi', 'Do it'].map((content, i) =>
    vibeRepo.add('task', i % 2 ? 'assistant' : 'user', content),
  );
  vibeRepo.add('other', 'user', 'Elsewhere');

  expect(vibeRepo.list('task')).toEqual(said);
  vibeRepo.clear('task');
  expect(vibeRepo.list('task')).toEqual([]);
  expect(vibeRepo.list('other')).toHaveLength(1);
});
