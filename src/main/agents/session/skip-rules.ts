import { type AgentAction, changesFilesOnly, READ_ONLY_AGENT_ACTIONS } from '#shared/agent/actions';
import { inSingleBlanks } from '#shared/agent/texts';

import type { WriteObstacle } from '../tool';
import { repeatedFailedCommandObservation } from '../tools/commands/command-output';
import { agentActionFingerprint, exactActionKey } from './action-keys';
import { AgentStalledError } from './errors';
import type { Progress } from './progress';

const MAX_POLICY_REFUSALS = 10;

/** An action that the model has chosen, as the session knows it. */
export interface ChosenAction {
  readonly action: AgentAction;
  readonly fingerprint: string;
  /** File changes only. */
  readonly exactKey: string | undefined;
  /** How many turns in a row wanted the same. */
  readonly repeatIndex: number;
  /** How often it was chosen since the last change. */
  readonly timesSeen: number;
}

/** An answer that is known without running the action. */
export interface Skip {
  readonly observation: string;
  /** What the screens show in place of a result. */
  readonly summary: string;
  readonly why: SkipReason;
  readonly obstacle?: WriteObstacle | undefined;
}

export type SkipReason =
  | 'already_refused'
  | 'failing_patch_withheld'
  | 'repeated_failed_command'
  | 'repeated_failed_write'
  | 'repeated_read_only'
  | 'progress_policy';

export function chooseAction(progress: Progress, action: AgentAction): ChosenAction {
  const fingerprint = agentActionFingerprint(action);
  const isSame = fingerprint === progress.lastFingerprint;
  progress.lastFingerprint = fingerprint;
  progress.repeatedActionCount = isSame ? progress.repeatedActionCount + 1 : 1;
  progress.turnsSinceLastEdit++;
  const timesSeen = (progress.timesSeen.get(fingerprint) ?? 0) + 1;
  progress.timesSeen.set(fingerprint, timesSeen);
  return {
    action,
    fingerprint,
    exactKey: changesFilesOnly(action) ? exactActionKey(action) : undefined,
    repeatIndex: progress.repeatedActionCount,
    timesSeen,
  };
}

/** The first reason not to run an action, if there is one. */
export const skipOf = (progress: Progress, chosen: ChosenAction): Skip | undefined =>
  refusedBefore(progress, chosen) ??
  withheldPatch(progress, chosen) ??
  unchangedFailure(progress, chosen) ??
  failedWrite(progress, chosen) ??
  exploredBefore(progress, chosen);

function refusedBefore(
  progress: Progress,
  { action, fingerprint }: ChosenAction,
): Skip | undefined {
  const refusal = progress.refusals.get(fingerprint);
  if (refusal === undefined) return undefined;
  progress.refusalsServed++;
  if (progress.refusalsServed >= MAX_POLICY_REFUSALS) {
    throw new AgentStalledError('policy_blocked', progress.refusalsServed, action.action);
  }
  return {
    observation: `${refusal}\n\n(This exact action was already refused by project policy and nothing about that decision has changed. Repeating it cannot succeed. Choose a permitted alternative from the policy above, or call finish if the implementation is complete — independent assurance runs afterwards.)`,
    summary: 'Skipped — this exact action was refused before.',
    why: 'already_refused',
  };
}

function withheldPatch(progress: Progress, { action }: ChosenAction): Skip | undefined {
  if (action.action !== 'patch_file' || !progress.withheld.has('patch_file')) return undefined;
  return {
    observation: `patch_file is unavailable for this step: it failed ${progress.consecutivePatchFailures} times in a row without changing anything, which means the "old_str" being sent is not in the file. Use write_file with the complete, finished contents of the file instead — it needs no match and expresses the same change.`,
    summary: 'Skipped — patches matched nothing; the agent was told to write the whole file.',
    why: 'failing_patch_withheld',
  };
}

function unchangedFailure(progress: Progress, { action }: ChosenAction): Skip | undefined {
  const { action: name, command = '', background } = action;
  const failed = progress.failedCommands.get(inSingleBlanks(command));
  if (name !== 'run_command' || background || failed?.editsAtFailure !== progress.edits) {
    return undefined;
  }
  failed.repeats++;
  return {
    observation: repeatedFailedCommandObservation(command, failed.output, failed.repeats),
    summary: 'Skipped — nothing changed since this command failed; fix the errors first.',
    why: 'repeated_failed_command',
  };
}

function failedWrite(progress: Progress, { action, exactKey }: ChosenAction): Skip | undefined {
  const failure = exactKey === undefined ? undefined : progress.failedWrites.get(exactKey);
  if (failure === undefined) return undefined;
  return {
    observation: `${failure.observation}\n\n(This exact ${action.action} already failed for this file and nothing has changed since, so it failed again for the same reason. Do not send it a third time: correct "old_str" from the contents above, or replace the file with write_file.)`,
    summary: 'Skipped — this exact change has already failed.',
    why: 'repeated_failed_write',
    obstacle: failure.obstacle,
  };
}

/** A service on this machine may answer a moment later what it did not answer before. */
const LOCAL_SERVICE = /^https?:\/\/(?:localhost|127\.0\.0\.1|\[::1\])(?:[:/]|$)/i;

function exploredBefore(progress: Progress, chosen: ChosenAction): Skip | undefined {
  const { action: name } = chosen.action;
  const isRepeat = chosen.timesSeen > 1 && !LOCAL_SERVICE.test(chosen.action.url ?? '');
  const isWithheld = progress.withheld.has(name);
  if (!READ_ONLY_AGENT_ACTIONS.includes(name) || !(isRepeat || isWithheld)) return undefined;
  const known = progress.observations.get(chosen.fingerprint) ?? '';
  return {
    observation: isRepeat
      ? `${known}\n\n(This is the same ${name} you already ran; the result has not changed. Nothing new can come from repeating it.)`
      : `${name} is temporarily unavailable because broad exploration was constrained after repeated low-progress activity. Use a known target and make a safe mutation, or use one allowed targeted read if indispensable.`,
    summary: 'Skipped — the agent already did this; it was told to move on.',
    why: isWithheld ? 'progress_policy' : 'repeated_read_only',
  };
}
