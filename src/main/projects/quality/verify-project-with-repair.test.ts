/*
 * Plays through the final verification with fake dependencies that note each gate run, repair and
 * question in one list. The order of that list is the main thing checked, next to the outcome and
 * the wording of the question. Prepared answers are used up one by one.
 */
import { expect, test } from 'vitest';

import { ProjectQualityGateError } from '../build-errors';
import { sampleEvidence, sampleGate, sampleRun } from './quality.fixture';
import {
  type FinalRepairDependencies,
  verifyProjectWithRepair,
} from './verify-project-with-repair';

type Answer = Awaited<ReturnType<FinalRepairDependencies['ask']>>;

/**
 * An empty id gives an answer without a choice, as when the user only types a note.
 */
const answer = (id: string, text = ''): Answer => ({
  status: 'answered',
  choices: id ? [{ id, label: id }] : [],
  text,
});

const missing = sampleEvidence({
  gate: sampleGate({ label: 'Compose', command: 'docker compose config -q' }),
  failureClass: 'environment',
});

/** Everything that happens, in order. The gates pass at the run of that number. */
function attempt(
  answers: Answer[],
  { passesAt = Infinity, changes = true, failures = [sampleEvidence()] } = {},
) {
  // Also feeds the fake fingerprint below: the list has grown by the time of the next look, so
  // each repair seems to change files. With `changes` off the text stays the same.
  const events: string[] = [];
  const questions: string[] = [];
  let runs = 0;
  const outcome = verifyProjectWithRepair({
    async runGates() {
      events.push('gates');
      // Counted before it is compared, so `passesAt: 6` lets the sixth run pass; with Infinity no
      // run does.
      if (++runs >= passesAt) return sampleRun();
      throw new ProjectQualityGateError('Failed', sampleRun(...failures));
    },
    async repair(goal) {
      events.push(goal.includes('Use tabs') ? 'guided repair' : 'repair');
    },
    workspaceFingerprint: async () => (changes ? String(events.length) : ''),
    async ask({ question }) {
      events.push('ask');
      questions.push(question);
      // Without a prepared answer the user stops, which keeps the loop from going on forever.
      return answers.shift() ?? answer('stop');
    },
    progress() {},
    isCancelled: () => false,
  });
  return { outcome, events, questions };
}

/**
 * Three repairs need four gate runs: one before the first repair and one after each.
 */
const ROUNDS = ['gates', 'repair', 'gates', 'repair', 'gates', 'repair', 'gates', 'ask'];

test('three repairs, then the question; a note goes into the next ones, after another look', async () => {
  // Runs one to four belong to ROUNDS. The fifth follows the user's note and still fails, the
  // guided repair comes next, and the sixth run passes, which makes 3 + 1 repair rounds.
  const { outcome, events, questions } = attempt([answer('', 'Use tabs')], { passesAt: 6 });
  expect(await outcome).toMatchObject({ kind: 'passed', repairRounds: 4 });
  expect(events).toEqual([...ROUNDS, 'gates', 'guided repair', 'gates']);
  expect(questions).toEqual([
    'The project is built, but one check still fails after 3 repair rounds. How should I continue?',
  ]);
});

test('a repair that changes nothing is not repeated', async () => {
  const { outcome, events } = attempt([answer('accept')], { changes: false });
  expect(await outcome).toMatchObject({ kind: 'accepted_with_failures', repairRounds: 1 });
  // The gates run once more after the useless repair, and only then is the user asked.
  expect(events).toEqual(['gates', 'repair', 'gates', 'ask']);
});

test('whoever accepts a project accepts also what could not run', async () => {
  // The ordinary failure is needed here: with the missing tool alone there would be no question,
  // as the first case of the table below shows.
  const { outcome, questions } = attempt([answer('accept')], {
    failures: [sampleEvidence(), missing],
  });
  expect(await outcome).toMatchObject({
    failures: [{ gate: { label: 'Node test' } }, { gate: { label: 'Compose' } }],
  });
  expect(questions[0]).toContain('2 checks still fail');
});

test.each([
  ['a missing tool is not repaired', [], [missing], 'Failed', ['gates']],
  ['the user stops', [answer('stop')], undefined, 'Failed', ROUNDS],
  [
    'the question is closed',
    [{ status: 'skipped', choices: [], text: '' }],
    undefined,
    'Every spec is built, but one final check fails: Node test. The decision on how to continue was closed without an answer — Resume to choose.',
    ROUNDS,
  ],
  [
    'the build is cancelled',
    [{ status: 'cancelled', choices: [], text: '' }],
    undefined,
    'Workflow cancelled',
    ROUNDS,
  ],
] as const)('%s', async (_name, answers, failures, message, expected) => {
  // The answers are copied because `attempt` takes them out of its list.
  const { outcome, events } = attempt([...answers], {
    ...(failures && { failures: [...failures] }),
  });
  // 'Failed' is the message of the gate error itself, which reaches the caller unchanged when the
  // user stops or nothing can be repaired.
  await expect(outcome).rejects.toThrow(message);
  expect(events).toEqual(expected);
});
