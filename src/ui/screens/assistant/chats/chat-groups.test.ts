/*
 * Checks the borders between the groups with one chat for each, including an old pinned one whose
 * age must not count.
 */
import type { AssistantSession } from '#shared/records/assistant';

import { chatGroups } from './chat-groups';

it('groups chats by the day of their last message', () => {
  // Months count from 0: this is noon on 20 May, which puts “old” eight days back.
  const now = new Date(2027, 4, 20, 12);
  const chat = (id: string, day: number, hour = 12, isPinned = false) =>
    ({ id, isPinned, updatedAt: new Date(2027, 4, day, hour).toISOString() }) as AssistantSession;
  const chats = [
    chat('pinned', 1, 12, true),
    chat('night', 20, 0),
    chat('evening', 19, 23),
    chat('week', 14),
    chat('old', 12),
  ];
  const groups = chatGroups(chats, now).map(({ name, chats: [first] }) => [name, first?.id]);
  expect(groups).toEqual([
    ['Pinned', 'pinned'],
    ['Today', 'night'],
    ['Yesterday', 'evening'],
    ['Previous 7 Days', 'week'],
    ['Older', 'old'],
  ]);
});
