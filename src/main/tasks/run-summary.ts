/*
 * Condenses an agent's log into a short title and a longer content. The log is split into trimmed
 * lines, tagged lines are picked by pattern, and the parts that are not empty are joined and cut
 * to length.
 */
import { startOf } from '#shared/text/start-of';

const MAX_TITLE_CHARS = 96;
const MAX_CONTENT_CHARS = 4000;
const MAX_EDITS = 12;
const MAX_CHECKS = 8;

const EDIT = /^\[edit\]\s*/i;
const CHECK = /^\[(?:verification|command|success|error)\]\s*/i;
const EARLIER_REQUEST = /^previous user request/i;
const EARLIER_REQUEST_LABEL = /^previous user request \(historical\):\s*/i;

/** What is worth remembering of an agent's work: read from its log, a line for each thing it did. */
export function summarizeRun(
  instruction: string,
  assistantLog: string,
  status: string,
): { title: string; content: string } {
  const lines = assistantLog
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  // An empty instruction falls back to the first line of the log that quotes an earlier request.
  const request = instruction.trim() || earlierRequest(lines);
  // Any status other than exactly "done" is told as failed.
  const isDone = status === 'done';
  // A line "[edit] a.ts -- new test" becomes "a.ts: new test".
  const edits = latest(lines, EDIT, MAX_EDITS).map((edit) => edit.replace(/\s+--\s+/g, ': '));
  const title = request || (isDone ? 'Completed Vibe task' : 'Failed Vibe task');
  const content = [
    isDone ? 'Outcome: completed.' : 'Outcome: failed.',
    request && `Request: ${request}`,
    list('Changed files/actions:', [...new Set(edits)]),
    list('Verification notes:', latest(lines, CHECK, MAX_CHECKS)),
  ];
  return {
    title: startOf(inSingleBlanks(title), MAX_TITLE_CHARS) || 'Vibe session summary',
    content: startOf(content.filter(Boolean).join('\n\n'), MAX_CONTENT_CHARS),
  };
}

/** Whether two requests or titles differ at most in blanks and letter case. */
export const isSameText = (one: string, other: string): boolean =>
  inSingleBlanks(one).toLowerCase() === inSingleBlanks(other).toLowerCase();

const inSingleBlanks = (text: string): string => text.replace(/\s+/g, ' ').trim();

const earlierRequest = (lines: readonly string[]): string =>
  lines
    .find((line) => EARLIER_REQUEST.test(line))
    ?.replace(EARLIER_REQUEST_LABEL, '')
    .trim() ?? '';

/** The last lines of a kind, without its tag. */
const latest = (lines: readonly string[], kind: RegExp, count: number): string[] =>
  lines
    .filter((line) => kind.test(line))
    .slice(-count)
    .map((line) => line.replace(kind, ''));

const list = (heading: string, entries: readonly string[]): string =>
  entries.length === 0 ? '' : [heading, ...entries.map((entry) => `- ${entry}`)].join('\n');
