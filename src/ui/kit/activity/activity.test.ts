/*
 * Tests the plain functions behind the activity components, without rendering any of them. The
 * first tables pin down how durations, log lines, streamed reasoning and command output are
 * written. The two groups after them cover what a feed says about an agent at work and what a
 * timeline says about the steps of a run. Times are small invented numbers passed in as arguments,
 * so no result depends on the clock.
 */
import type { TaskStepRecord } from '#shared/records/task';

import { type ActivityItem, EMPTY_RUN } from '../../services/live-agent-run';
import { runDuration, runningDuration, stepDuration } from './durations';
import { activityStatus, quietNote } from './feed/activity-status';
import { itemBadge, opensByItself } from './feed/item-presentation';
import { outputLines } from './feed/output-lines';
import { streamedThought } from './feed/streamed-thought';
import { latestAttempt } from './latest-attempt';
import { readableLogLine } from './readable-log';
import { failedAttempt, latestLog, stepTexts } from './timeline/step-texts';
import { percentOf } from './timeline/step-times';

// The three formats differ on purpose at the edges. 999 ms rounds to 1s except for a step, which
// shows milliseconds below 1000; 59,500 ms rounds up to a full minute; and a step counts on in
// minutes where the others turn to hours.
it.each([
  [999, '1s', '999ms', '1s'],
  [59_400, '59s', '59s', '59s'],
  [59_500, '1m 00s', '1m', '1m 0s'],
  [425_000, '7m 05s', '7m 5s', '7m 5s'],
  [3_600_000, '1h 00m', '60m', '1h 0m'],
  [7_380_000, '2h 03m', '123m', '2h 3m'],
])('writes %i ms as %s, %s and %s', (ms, running, step, run) => {
  expect([runningDuration(ms), stepDuration(ms), runDuration(ms)]).toEqual([running, step, run]);
});

// The level goes in either case, but an agent tag becomes a label just for some kinds: `model`
// stays as it is. A double dash is shortened between spaces, not inside `a--b`.
it.each([
  ['[INFO] [agent:tool] Read file -- notes.md', 'Tool: Read file - notes.md'],
  ['[WARN] [agent:warning] Command blocked -- policy', 'Warning: Command blocked - policy'],
  ['[INFO] [agent:model] Reply received', '[agent:model] Reply received'],
  ['[info]    plain text', 'plain text'],
  ['[ERROR] a--b -- c', 'a--b - c'],
])('reads %s as %s', (line, text) => {
  expect(readableLogLine(line)).toBe(text);
});

// The text may break off anywhere, as it is still being received. JSON without a thought gives
// nothing, and a lone backslash at the end is dropped. In the third case the escaped backslash
// before `new` must not be read as a line break.
it.each([
  ['Plain words.', 'Plain words.'],
  ['{"action":"read_file"', ''],
  ['```json\n{"thought": "One\\ntwo \\"x\\" in C:\\\\new", "a', 'One\ntwo "x" in C:\\new'],
  ['{"thought":"half a \\', 'half a '],
])('finds the reasoning in %j', (text, thought) => {
  expect(streamedThought(text)).toBe(thought);
});

// Colour codes vanish, a lone carriage return starts a new line, and blank lines at the end are
// dropped.
it('shows the end of an output as plain text', () => {
  expect(outputLines('\u001B[1;32mok\u001B[0m\r\n10%\r20%\n \n\n')).toEqual({
    text: 'ok\n10%\n20%',
    hidden: 0,
  });
  const long = Array.from({ length: 450 }, (_, index) => `line ${index}`).join('\n');
  expect(outputLines(long)).toMatchObject({ hidden: 50 });
  expect(outputLines(long).text.startsWith('line 50\n')).toBe(true);
});

describe('what an agent does now', () => {
  const read: ActivityItem = {
    id: 'a',
    kind: 'step',
    at: 50,
    action: 'read_file',
    title: 'Read x',
  };
  const run: ActivityItem = { id: 'b', kind: 'step', at: 60, action: 'run_command', title: 'Test' };
  const command = { id: 'c', command: 'npm test', output: '', startedAt: 61, durationMs: null };
  const over = { ...read, result: { ok: true, summary: '' } };
  const turn = { ...EMPTY_RUN, turn: 3, turnStartedAt: 70 };

  // `since` is 40 throughout. In the third case the last item is a `run_command` whose command has
  // not begun, so its title is passed over and the text stays 'Working' since 60. A turn begun at
  // 30 is older than `since` and does not count, while a running command wins even over the later
  // turn at 70.
  it.each([
    [EMPTY_RUN, [], { text: 'Working', since: 40 }],
    [EMPTY_RUN, [read], { text: 'Read x', since: 50 }],
    [EMPTY_RUN, [over, run], { text: 'Working', since: 60 }],
    [turn, [over], { text: 'Waiting for the model to answer (step 3)', since: 70 }],
    [{ ...turn, modelChars: 1200 }, [], { text: 'Thinking — writing step 3 (1,200 characters)' }],
    [{ ...turn, turnStartedAt: 30 }, [], { text: 'Working' }],
    [turn, [{ ...run, command: { ...command, exitCode: null } }], { text: 'Running npm test' }],
  ])('case %#', (state, items, status) => {
    expect(activityStatus(state, items, 40)).toMatchObject(status);
  });

  // The limit itself already counts as quiet.
  it('reassures only after a while', () => {
    expect(quietNote(44_999, true)).toBe('');
    expect(quietNote(45_000, true)).toContain('No new output for 45s. The command');
  });

  it('opens what failed or runs, and says how it went', () => {
    const ended = (exitCode: number | null) => ({
      ...run,
      command: { ...command, exitCode, durationMs: exitCode === null ? null : 61_000 },
    });
    const failed = { ...read, result: { ok: false, summary: 'Skipped: not needed' } };
    // In order: running, ended well, ended with code 2, failed, succeeded, and without a result
    // yet. The running badge is 4061 - 61 = 4000 ms, hence 4s.
    const items = [ended(null), ended(0), ended(2), failed, over, read];
    expect(items.map((item) => opensByItself(item, false, true))).toEqual([
      true,
      false,
      true,
      true,
      false,
      false,
    ]);
    // The same unfinished step opens once it is the last item of a live run.
    expect(opensByItself(read, true, true)).toBe(true);
    expect(items.map((item) => itemBadge(item, () => 4061))).toEqual([
      '4s',
      '✓ 1m 01s',
      'exit 2 · 1m 01s',
      'Skipped',
      '',
      '',
    ]);
  });
});

describe('the steps of a run', () => {
  // The cast hides that fields left out are undefined, so a function that starts to read another
  // field needs it added here.
  const step = (facts: Partial<TaskStepRecord>) => facts as TaskStepRecord;

  // Steps of older attempts are left out and the rest sorted by `order`. No steps at all count as
  // attempt 1.
  it('are those of the newest attempt', () => {
    const steps = [
      step({ id: 'a', order: 1 }),
      step({ id: 'b', order: 2, attempt: 2 }),
      step({ id: 'c', order: 1, attempt: 2 }),
    ];
    const { number, steps: latest } = latestAttempt(steps);
    expect([number, ...latest.map(({ id }) => id)]).toEqual([2, 'c', 'b']);
    expect(latestAttempt([])).toEqual({ number: 1, steps: [] });
  });

  it('say why they were begun again', () => {
    const failed = '[WARN] ✖ Step "Ask" attempt 1/3 failed: The model is overloaded';
    const reasonOf = (...logs: string[]) => failedAttempt(step({ logs: logs.join('\n') }));
    expect(reasonOf('Asking…', failed, 'Asking…')).toBe(
      'Attempt 1/3 failed: The model is overloaded',
    );
    // The latest line tells of it by itself.
    expect([reasonOf('Asking…'), reasonOf(failed, 'Asking…', failed)]).toEqual(['', '']);
    expect(latestLog(step({ stepName: 'Ask', logs: failed }))).toBe(
      'Attempt 1/3 failed: The model is overloaded',
    );
  });

  // A configuration line is taken out of the logs if it comes first; the later one, behind a
  // level, stays. With inputs present it is not shown at all, and logs left empty get no entry.
  it('leave texts behind, with the configuration in place of missing inputs', () => {
    const logs = 'Configuration:  wait 5 s\r\n\n [INFO] Configuration: x ';
    const texts = (facts: Partial<TaskStepRecord>) =>
      stepTexts(step(facts)).map(({ id, text }) => [id, text]);
    expect(texts({ logs, stepOutputs: 'no JSON' })).toEqual([
      ['config', 'wait 5 s'],
      ['outputs', 'no JSON'],
      ['logs', '[INFO] Configuration: x'],
    ]);
    expect(texts({ logs: 'Configuration: x', stepInputs: '{"a":1}' })).toEqual([
      ['inputs', '{\n  "a": 1\n}'],
    ]);
  });

  // 1 ms of 1000 would be 0.1 percent and is raised to 3. A step without times gives 0, even when
  // the run's length is 0.
  it('show their part of the run, however small', () => {
    const took = (ms: number) => ({
      startedAt: new Date(0).toISOString(),
      completedAt: new Date(ms).toISOString(),
    });
    expect([took(1), took(500), took(1000)].map((times) => percentOf(times, 1000))).toEqual([
      3, 50, 100,
    ]);
    expect(percentOf({ startedAt: null, completedAt: null }, 0)).toBe(0);
  });
});
