import { looksAround } from './failed-check';
import type { AgenticCodingResult } from './result';

/** An agent may tell of checks that it never ran, so its answer goes with what is known of them. */
export function answerWithChecks({ summary, edits, commands }: AgenticCodingResult): string {
  const hasChecked = commands.some(({ command }) => !looksAround(command));
  return edits > 0 && !hasChecked ? `${summary}\n\nThe agent ran no check.` : summary;
}
