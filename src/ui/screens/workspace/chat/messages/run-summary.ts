/*
 * Chooses one text for a run that has ended, trying its sources in a fixed order until one is not
 * empty; a fixed sentence comes last.
 */
import { counted } from '#shared/text/counted';

import type { VibeChatMessage } from '../vibe-chat';
import { baseName } from '../../base-name';
import type { FileChange } from './file-change';

/** What a run that has ended says for itself: its answer, or why it stopped. */
export function summaryOf(
  { status, text, events = [] }: VibeChatMessage,
  files: readonly FileChange[],
): string {
  const last = (...kinds: string[]) => events.findLast(({ kind }) => kinds.includes(kind));
  if (status === 'error') {
    const error = last('error');
    return error?.detail || error?.title || text || 'An error occurred during refinement.';
  }
  // The later of the two kinds counts. If it has no detail, the earlier one is not tried.
  const answer = last('success', 'verification')?.detail;
  if (answer) return answer;
  if (files.length > 0) {
    const names = files.map(({ path }) => baseName(path)).join(', ');
    return `Updated ${counted(files.length, 'file')}: ${names}.`;
  }
  return last('thought')?.title || 'Agentic coding finished.';
}
