/*
 * Checks what is read from the events of a run: the file an edit names, the merged list of files,
 * the summary, the token count and the main steps. Two helpers build events and messages, so that
 * a case states only what matters to it.
 */
import type { TaskRefineEvent } from '#shared/records/chat-coding';

import type { VibeChatMessage } from '../vibe-chat';
import { changedFiles, fileChangeOf } from './file-change';
import { mainSteps, titleOf } from './run-steps';
import { summaryOf } from './run-summary';
import { sessionTokens } from './session-tokens';

/**
 * Like events share an id, as the two starts of npm test below do; none of the functions tested
 * here reads it.
 */
const event = (kind: string, title = '', detail: string | null = null): TaskRefineEvent => ({
  id: `${kind}-${title}-${detail}`,
  at: '',
  kind,
  title,
  detail,
});
const run = (status: 'done' | 'error', text: string, events: TaskRefineEvent[]) =>
  ({ id: 1, role: 'assistant', status, text, events }) satisfies VibeChatMessage;

it.each([
  ['Changed file', 'src/(shop)/cart.ts (120 chars)', 'Changed src/(shop)/cart.ts'],
  ['Changed file', 'new.ts (1 chars)', 'Created new.ts'],
  ['DELETED file', 'new.ts', 'Deleted new.ts'],
  ['Renamed file', 'a.ts → b c.ts', 'Changed b c.ts'],
  ['Created directory', 'src', undefined],
  ['Changed file', ' (2 edits)', undefined],
])('reads "%s -- %s" as %s', (title, detail, told) => {
  // Git lists new.ts as added for all rows. That turns "Changed file" into Created, but "DELETED
  // file" stays Deleted, because the title is asked before git. The detail " (2 edits)" is nothing
  // but a note, so no path is left.
  const change = fileChangeOf(event('edit', title, detail), [{ path: 'new.ts', status: 'added' }]);
  expect(change && `${change.label} ${change.path}`).toBe(told);
});

it('lists each file once, a new one as new', () => {
  const events = [
    event('edit', 'Created file', 'a.ts (1 chars)'),
    event('edit', 'Changed file', 'a.ts (2 chars)'),
    event('edit', 'Changed file', 'b.ts (2 chars)'),
    event('edit', 'Deleted file', 'b.ts'),
  ];
  // Only a change after a creation is held back, so a.ts stays added while b.ts goes from changed
  // to deleted. The order is that of the first event for each file.
  expect(changedFiles(events, []).map(({ path, action }) => [path, action])).toEqual([
    ['a.ts', 'added'],
    ['b.ts', 'deleted'],
  ]);
});

it.each([
  ['error', 'x', [event('error', 'a', 'Why')], 'Why'],
  ['error', 'x', [event('error', 'a')], 'a'],
  ['error', '', [event('error')], 'An error occurred during refinement.'],
  ['done', 'x', [event('success', 'a', 'Well.'), event('thought', 'b')], 'Well.'],
  ['done', 'x', [event('success', 'a'), event('thought', 'b')], 'b'],
  ['done', 'x', [event('edit', 'Changed', 'src/a.ts')], 'Updated 1 file: a.ts.'],
  [
    'done',
    'x',
    [event('edit', 'Changed', 'src/a.ts'), event('edit', 'Changed', 'b.ts')],
    'Updated 2 files: a.ts, b.ts.',
  ],
  ['done', 'x', [], 'Agentic coding finished.'],
] as const)('sums up a run that is %s', (status, text, events, summary) => {
  // The rows are readonly through "as const", and run takes a mutable array, hence the copy.
  expect(summaryOf(run(status, text, [...events]), changedFiles(events, []))).toBe(summary);
});

// The first row must skip the 3 and the 1 and drop the comma of 4,500. The third has no "session
// total", so the second pattern finds the number before "total".
it.each([
  ['Turn 1 tokens: ~3 in / ~1 out (session total: ~4,500)', 4500],
  ['Session total: 812', 812],
  ['Session token usage: ~5 input / ~2 output / ~5200 total', 5200],
  ['Turn 2: receiving', null],
])('counts tokens in "%s"', (title, tokens) => {
  expect(sessionTokens([run('done', '', [event('model', title)])])).toBe(tokens);
});

it('leaves out how the agent talks to its model', () => {
  const steps = mainSteps([
    event('status', 'Turn 1/40: asking the model for the next action'),
    event('model', 'Model chose action'),
    event('command', 'Running command', 'npm test'),
    event('status', 'Agent shell commands will run directly on the host.'),
    event('command', 'Command [exit 1]', 'npm test'),
    event('status', 'You answered', 'Yes'),
    event('command', 'Running command', 'npm test'),
  ]);
  // The first start is dropped because its outcome, with the same detail, comes two entries later;
  // the last has no outcome yet and stays. Of the three status entries only "You answered" is
  // kept.
  expect(steps.map(titleOf)).toEqual(['Ran, with exit code 1', 'You answered', 'Running']);
});
