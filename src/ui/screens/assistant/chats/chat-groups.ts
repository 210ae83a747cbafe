/*
 * Splits chats into named groups, testing the pin before the age. Order within a group is that of
 * the input, and GROUPS gives the order between them.
 */
import type { AssistantSession } from '#shared/records/assistant';

export interface ChatGroup {
  readonly name: string;
  readonly chats: readonly AssistantSession[];
}

const GROUPS = ['Pinned', 'Today', 'Yesterday', 'Previous 7 Days', 'Older'] as const;
const DAY = 24 * 60 * 60 * 1000;

/** The chats as they are listed: the pinned first, the others by the day of their last message. */
export function chatGroups(
  chats: readonly AssistantSession[],
  now = new Date(),
): readonly ChatGroup[] {
  const yesterday = new Date(now);
  // Steps back a calendar day, also across months: from 1 May it gives 30 April.
  yesterday.setDate(now.getDate() - 1);
  const nameOf = ({ isPinned, updatedAt }: AssistantSession): (typeof GROUPS)[number] => {
    const changed = new Date(updatedAt);
    if (isPinned) return 'Pinned';
    if (changed.toDateString() === now.toDateString()) return 'Today';
    if (changed.toDateString() === yesterday.toDateString()) return 'Yesterday';
    // Counts hours, not calendar days: at noon on the 20th, 13:00 on the 13th is still within,
    // 11:00 is not.
    return changed.getTime() >= now.getTime() - 7 * DAY ? 'Previous 7 Days' : 'Older';
  };
  const groups = Map.groupBy(chats, nameOf);
  return GROUPS.flatMap((name) => {
    const members = groups.get(name);
    return members ? { name, chats: members } : [];
  });
}
