/*
 * Repeats the project's gates, with a repair by the agent after each failure, until they pass, the
 * rounds are used up or a repair leaves the files unchanged. Then the user chooses between more
 * rounds, accepting the failures and stopping. Passing and accepting are returned as outcomes;
 * stopping, cancelling, closing the question and failures that no repair can help end in different
 * errors. Whatever touches the project or the user goes through the dependencies, so the loop
 * itself holds just the counters, the last fingerprint and the user's note.
 */
import type { QuestionOption, QuestionOutcome } from '#shared/agent/requests';
import type { QualityGateEvidence, QualityGateRun } from '#shared/projects/quality-gates';
import { counted } from '#shared/text/counted';
import { WorkflowCancelledError } from '#shared/workflow/errors';

import { FinalDecisionDeferredError, ProjectQualityGateError } from '../build-errors';
import {
  blockingQualityGateFailures,
  implementationGateFailures,
  isEnvironmentOnlyFailure,
} from './gate-failures';
import { describeGateFailure } from './gate-output';
import { describeCommand, fenced } from './spec-repair';

/** Before the user is asked, and again each time they say so. */
const FINAL_REPAIR_ROUNDS = 3;
/**
 * In characters from the end of each failing gate's summary.
 */
const OUTPUT_IN_GOAL = 6000;

export interface FinalRepairDependencies {
  /** Fails with a `ProjectQualityGateError` when a mandatory gate does not pass. */
  runGates(): Promise<QualityGateRun>;
  /** Has an agent work on the goal, to whatever end. */
  repair(goal: string): Promise<void>;
  /** Another text for each state of the project's files. */
  workspaceFingerprint(): Promise<string>;
  /** Waits for the user, for as long as it takes. */
  ask(question: FinalQuestion): Promise<QuestionOutcome>;
  progress(message: string, detail: string): void;
  isCancelled(): boolean;
  readonly maxRounds?: number;
}

export interface FinalQuestion {
  readonly question: string;
  readonly detail: string;
  readonly options: readonly QuestionOption[];
}

export type FinalVerificationOutcome =
  | { readonly kind: 'passed'; readonly run: QualityGateRun; readonly repairRounds: number }
  | {
      /**
       * Here `run` is the last failed run, and `failures` also holds what could not run on this
       * machine.
       */
      readonly kind: 'accepted_with_failures';
      readonly run: QualityGateRun;
      readonly failures: readonly QualityGateEvidence[];
      readonly repairRounds: number;
    };

/**
 * Runs what proves the whole project, and has an agent repair what fails. When it cannot, the user
 * decides how the build ends.
 */
export async function verifyProjectWithRepair(
  dependencies: FinalRepairDependencies,
): Promise<FinalVerificationOutcome> {
  // `progress` is taken off the object and called on its own, as is `runGates` further down, so
  // neither may rely on `this`.
  const { maxRounds = FINAL_REPAIR_ROUNDS, progress } = dependencies;
  const endIfCancelled = () => {
    if (dependencies.isCancelled()) throw new WorkflowCancelledError();
  };
  // Counts across the whole verification and is reported at the end, while `round` starts again at
  // 0 when the user asks for more. After three rounds and one more with a note they are 4 and 1.
  let repairRounds = 0;
  let round = 0;
  // Stays in force for the following rounds until the next answer replaces it.
  let guidance = '';
  let hasStalled = false;
  let fingerprint = await dependencies.workspaceFingerprint();

  for (;;) {
    const verdict = await runGates(dependencies);
    if (!(verdict instanceof ProjectQualityGateError)) {
      return { kind: 'passed', run: verdict, repairRounds };
    }
    // Ahead of the verdict, so that a cancel during the gates ends as a cancellation and starts no
    // repair.
    endIfCancelled();
    const run = verdict.result;
    const repairable = implementationGateFailures(run.evidence);
    // Nothing is left that the agent could mend in the code, so the gate error goes to the caller
    // without a question.
    if (repairable.length === 0) throw verdict;

    if (round < maxRounds && !hasStalled) {
      round++;
      repairRounds++;
      const title = `Repairing ${labelsOf(repairable)} — round ${round} of ${maxRounds}`;
      progress(title, describeAll(repairable));
      await dependencies.repair(finalRepairGoal(repairable, round, maxRounds, guidance));
      endIfCancelled();
      const next = await dependencies.workspaceFingerprint();
      // Equal fingerprints mean that the repair changed no file. The gates still run once more,
      // but if they fail again the remaining rounds are skipped and the user is asked.
      hasStalled = next === fingerprint;
      fingerprint = next;
      continue;
    }

    // The user answers for all that is open, also for what could not run here.
    const failures = blockingQualityGateFailures(run);
    const detail = describeAll(failures);
    progress('Final verification needs your decision', detail);
    const { status, choices, text } = await dependencies.ask({
      question: `The project is built, but ${count(failures, 'check')} after ${counted(repairRounds, 'repair round')}. How should I continue?`,
      detail,
      options: decisions(maxRounds),
    });
    if (status === 'cancelled') throw new WorkflowCancelledError();
    endIfCancelled();
    // A note without a choice counts as a wish for more repairs: 'Use tabs' alone gives 'repair'.
    // A chosen option wins over the note, and a blank note gives no choice at all.
    const choice = choices[0]?.id ?? (text.trim() && 'repair');
    // A question closed without a decision gets its own error, so that it is not mistaken for a
    // decision to stop.
    if (status !== 'answered' || !choice) throw deferred(failures);
    if (choice === 'accept') return { kind: 'accepted_with_failures', run, failures, repairRounds };
    // Covers 'stop' and any id that is not handled above.
    if (choice !== 'repair') throw verdict;
    // A blank note clears the earlier one. The loop then starts with the gates and not with a
    // repair, since the files may have changed while the question was open.
    guidance = text;
    round = 0;
    hasStalled = false;
  }
}

/** The run that passed, or the failure that the loop deals with. */
async function runGates({
  runGates: run,
}: FinalRepairDependencies): Promise<QualityGateRun | ProjectQualityGateError> {
  // The `await` is needed here: without it a rejection would leave the function past this catch.
  try {
    return await run();
  } catch (error) {
    // Failures that come from the environment alone are thrown on, as are errors of other kinds,
    // so they cause neither a repair nor a question.
    if (error instanceof ProjectQualityGateError && !isEnvironmentOnlyFailure(error.result)) {
      return error;
    }
    throw error;
  }
}

const labelsOf = (failures: readonly QualityGateEvidence[]): string =>
  failures.map(({ gate }) => gate.label).join(', ');

const describeAll = (failures: readonly QualityGateEvidence[]): string =>
  failures.map(describeGateFailure).join('\n');

/**
 * One failure gives "one check still fails", two give "2 checks still fail".
 */
const count = ({ length }: readonly unknown[], noun: string): string =>
  length === 1 ? `one ${noun} still fails` : `${length} ${noun}s still fail`;

/**
 * The loop compares these ids as plain text, so a renamed one has to change there as well.
 */
const decisions = (maxRounds: number): QuestionOption[] => [
  {
    id: 'repair',
    label: 'Keep repairing',
    description: `Give the agent ${maxRounds} more rounds. Add a note below to tell it what to change.`,
  },
  {
    id: 'accept',
    label: 'Accept with known failures',
    description: 'Finish the build and record the failing checks on the project.',
  },
  {
    id: 'stop',
    label: 'Stop — I will fix it',
    description: 'End the build here. The work is kept; retry when ready.',
  },
];

/**
 * Only builds the error; the caller throws it. The failures travel with it beside the message.
 */
function deferred(failures: readonly QualityGateEvidence[]): FinalDecisionDeferredError {
  const some =
    failures.length === 1 ? 'one final check fails' : `${failures.length} final checks fail`;
  return new FinalDecisionDeferredError(
    `Every spec is built, but ${some}: ${labelsOf(failures)}. The decision on how to continue was closed without an answer — Resume to choose.`,
    failures,
  );
}

/** What the agent is told to do about the final checks. */
function finalRepairGoal(
  failures: readonly QualityGateEvidence[],
  round: number,
  maxRounds: number,
  guidance: string,
): string {
  // The user's note stands before the failing checks, and its heading is left out when the note is
  // blank. Each check brings its command, its module and the end of its output.
  return [
    `# Final project verification repair (round ${round} of ${maxRounds})`,
    'Every specification of this project is built, but the quality checks of the whole project below fail. The workspace is kept as it is.',
    'Find the cause and fix the implementation so that every check passes. Change a test only when the test itself is wrong.',
    'Run each failing command yourself with `run_command`, to see it fail and to confirm the fix, then call `finish`.',
    'Never delete, skip or disable tests to make them pass.',
    '',
    ...(guidance.trim()
      ? ['## Direction from the person you are working for', guidance.trim(), '']
      : []),
    ...failures.flatMap((failure) => [
      `## Failing check: ${failure.gate.label}`,
      describeCommand(failure),
      ...fenced(failure.outputSummary.slice(-OUTPUT_IN_GOAL)),
      '',
    ]),
  ].join('\n');
}
