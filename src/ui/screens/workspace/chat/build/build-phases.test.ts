/*
 * Pins down how raw log lines of an agent become the words a user reads, and when a spec has a
 * reason to show. The expected labels are written out in full, so changing a label or the order of
 * the rules shows up here.
 */
import type { TaskRefineEvent } from '#shared/records/chat-coding';

import { buildTimeline, phaseOf, withoutAnswered } from './build-phases';
import { specReason } from './spec-list';

/**
 * The title doubles as the id, so events with the same title share one; the tests below compare
 * labels, tones or whole events and do not need it to be unique.
 */
const event = (kind: string, title: string): TaskRefineEvent => ({
  id: title,
  at: '',
  kind,
  title,
  detail: null,
});

// Covers the exit code from both sides, a tool name with a dot and a hyphen, a rule that matches
// in mid-sentence, and a text that no rule knows and that comes back unchanged.
it.each([
  ['Finished after 3 step(s)', 'Finished'],
  ['Reached the 40 step limit', 'Stopped at the step limit — needs a look'],
  ['Command [exit 0]', 'Check passed'],
  ['Command [exit 12]', 'A check did not pass'],
  ['Turn 3: receiving model response', 'Writing the next change…'],
  ['Calling MCP tool files.read-all now', 'Using files.read-all…'],
  ['The model is busy. Resuming turn 4/40 in ~3s.', 'Retrying after a hiccup…'],
  ['Reading file', 'Reading file'],
])('says "%s" in plain words', (text, label) => {
  expect(phaseOf(text).label).toBe(label);
});

// Six events become four entries: the token count is skipped, the two equal runs become one, and
// both failures stay. Four is also the limit, so nothing is cut off.
it('tells the stages of a build, repetitions once and trouble each time', () => {
  const entries = buildTimeline(
    [
      event('status', 'Turn 3/40: asking the model for the next action'),
      event('model', 'Turn 3 tokens: 5'),
      event('command', 'Running command'),
      event('command', 'Running command'),
      event('command', 'Command [exit 2]'),
      event('command', 'Command [exit 2]'),
    ],
    4,
  );
  expect(entries.map(({ label, tone }) => [label, tone])).toEqual([
    ['Planning the next step…', 'progress'],
    ['Running a check…', 'progress'],
    ['A check did not pass', 'attention'],
    ['A check did not pass', 'attention'],
  ]);
});

it('shows a question as open only until something follows it', () => {
  const asked = event('warning', 'Cart still fails — waiting for your decision');
  const failed = event('error', 'A check failed');
  expect(withoutAnswered([asked])).toEqual([asked]);
  expect(withoutAnswered([asked, failed])).toEqual([failed]);
});

// A blank message counts as none, a finished spec gives no reason even when a message is left
// over, and a failure caused by a prerequisite has a title of its own.
it.each([
  ['failed', 'blocked by prerequisite: Cart', 'Waiting on another spec'],
  ['failed', 'x', 'Why it failed'],
  ['queued', 'x', 'Will run again'],
  ['queued', ' ', undefined],
  ['done', 'x', undefined],
] as const)('gives the reason of a spec that is %s with "%s"', (status, errorMessage, title) => {
  expect(specReason({ status, errorMessage })?.title).toBe(title);
});
