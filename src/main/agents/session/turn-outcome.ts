import { factsOf, READ_ONLY_AGENT_ACTIONS } from '#shared/agent/actions';
import { inSingleBlanks, isImmutableRefusal } from '#shared/agent/texts';

import { isUserAnswer } from '../requests/ask-user';
import type { WriteObstacle } from '../tool';
import { observationSignature } from './action-keys';
import { looksAround } from './failed-check';
import type { Progress } from './progress';
import type { ChosenAction, Skip } from './skip-rules';

const MAX_PATCH_FAILURES = 2;

/** What became of an action, run or not. */
export interface TurnOutcome {
  readonly chosen: ChosenAction;
  readonly observation: string;
  readonly hasChanged: boolean;
  /** The policy or the user refused it. */
  readonly isRefused: boolean;
  readonly obstacle?: WriteObstacle | undefined;
  readonly skip: Skip | undefined;
}

/** Answers what the log should say about what the agent can do next, as title and detail. */
export function noteOutcome(
  progress: Progress,
  outcome: TurnOutcome,
): readonly (readonly [title: string, detail: string])[] {
  const { chosen, observation, hasChanged, isRefused, obstacle, skip } = outcome;
  const { action, fingerprint, exactKey } = chosen;
  const { action: name } = action;
  const { effect, isForFiles } = factsOf(action);
  progress.rememberTargets(action, observation);
  progress.withheldOnce.clear();
  if (hasChanged) {
    progress.noteChange();
    return [];
  }

  const notes: [string, string][] = [];
  if (!skip || !progress.observations.has(fingerprint)) {
    progress.observations.set(fingerprint, observation);
  }
  const isFinal = exactKey !== undefined && obstacle !== 'unread';
  if (isFinal && !progress.failedWrites.has(exactKey)) {
    progress.failedWrites.set(exactKey, { observation, obstacle });
  }
  if (obstacle === 'unmatched') {
    progress.consecutivePatchFailures++;
    if (progress.consecutivePatchFailures >= MAX_PATCH_FAILURES) {
      progress.withhold([name]);
      notes.push([
        'Steering to a whole-file write',
        `patch_file matched nothing ${progress.consecutivePatchFailures} times; it is unavailable until an edit lands, so the next change uses write_file.`,
      ]);
    }
  }
  if (name === 'ask_user' && !skip && isUserAnswer(observation)) progress.noteUserAnswer();
  if (READ_ONLY_AGENT_ACTIONS.includes(name)) judgeInformation(progress, observation, skip);
  if (isRefused && effect === 'changes' && !isForFiles) {
    progress.withheldOnce.add(name);
    notes.push([
      'Steering away from a blocked action',
      `${name} was refused by project policy and is unavailable for the next step.`,
    ]);
  } else if (skip && chosen.timesSeen > 1 && READ_ONLY_AGENT_ACTIONS.includes(name)) {
    progress.withheldOnce.add(name);
    notes.push([
      'Steering the model back to implementation',
      `${name} was tried twice with the same result, so it is unavailable for the next step. The agent will make an edit or move on instead.`,
    ]);
  }
  return notes;
}

function judgeInformation(progress: Progress, observation: string, skip: Skip | undefined): void {
  const signature = observationSignature(observation);
  if (skip || progress.seenSignatures.has(signature)) {
    progress.lowInformation++;
  } else {
    progress.lowInformation = Math.max(0, progress.lowInformation - 1);
    progress.tokensSinceLastProgress = 0;
  }
  progress.seenSignatures.add(signature);
}

/** Remembers a refusal. Answers what the model should read. */
export function noteRefusal(
  progress: Progress,
  { action, fingerprint }: ChosenAction,
  refusal: string,
): string {
  progress.refusals.set(fingerprint, refusal);
  const path = action.new_path ?? action.path ?? '';
  return [
    `Error: ${refusal}`,
    'This action was refused by an enforced policy. Do not repeat it unchanged. Choose a permitted alternative, or call finish if the implementation is complete; independent project assurance will run afterwards.',
    ...(isImmutableRefusal(refusal) ? stopDirective(progress, path) : []),
  ].join('\n\n');
}

/** Tells an agent to stop that keeps trying to change its requirements. */
function stopDirective({ immutableAttempts }: Progress, path: string): string[] {
  const attempts = (immutableAttempts.get(path) ?? 0) + 1;
  immutableAttempts.set(path, attempts);
  const total = immutableAttempts.values().reduce((sum, each) => sum + each, 0);
  if (total < 2) return [];
  const scope =
    attempts >= 2
      ? `"${path}" ${attempts} times`
      : `read-only requirements files ${total} times (most recently "${path}")`;
  return [
    `STOP: you have now tried to modify ${scope} and every attempt was refused for the same reason. Requirements files are read-only and will not become writable — no file under specs/ or skills/ can be written, patched, renamed or deleted, whatever it is named. Your next action must create or edit an implementation file (for example write_file to "src/..."), or call finish only if the implementation already exists.`,
  ];
}

/** Keeps what a command failed with, until it succeeds. */
export function noteCommand(
  progress: Progress,
  { action: { command = '', background } }: ChosenAction,
  exitCode: number,
  output: string,
): void {
  const key = inSingleBlanks(command);
  // It may have installed a dependency, or started a service.
  if (exitCode === 0 && !looksAround(command)) progress.letCommandsRunAgain();
  if (exitCode === 0 || background) progress.failedCommands.delete(key);
  else progress.failedCommands.set(key, { output, editsAtFailure: progress.edits, repeats: 0 });
}
