/*
 * Supplies the texts that are appended to a goal when an agent continues earlier work: after a
 * failed attempt, from a checkpoint, or after a session that ended early. For the last case an
 * error is first turned into guidance, and that guidance can then be wrapped in its own section.
 * The functions build strings and keep no state.
 */
import {
  AgentActionFormatError,
  AgentStalledError,
  AgentStepLimitError,
  AgentVerificationError,
} from '../../../agents/session/errors';
import { SpecContinuationLimitError } from '../../build-errors';
import type { CheckpointResumeAssessment } from '../../checkpoints/spec-checkpoint';

/**
 * Limits touched paths and action identifiers, but not the user's paths, which are listed in full.
 */
const MOST_LISTED = 100;

/** Goes behind the goal of a spec that failed before. */
export const previousAttempt = (failure: string): string => `

# Previous attempt in this build
The last attempt at this specification did not complete: ${failure}
The files it wrote are kept. Continue from the current workspace, fix exactly this, and finish.`;

/** Goes behind the goal of an attempt that takes up what another one left. */
export function durableContinuation({
  checkpoint,
  safeUserPaths,
}: Pick<CheckpointResumeAssessment, 'checkpoint' | 'safeUserPaths'>): string {
  // Gives an array of one line or none, so that spreading it leaves no blank line for a missing
  // checkpoint or an empty list.
  const line = (items: readonly string[] | undefined, say: (list: string) => string) =>
    items?.length ? [say(items.join(', '))] : [];
  // The empty first entry becomes a line break before the heading. Of the touched paths the first
  // 100 are kept, of the completed actions the last 100: with 130 actions, numbers 31 to 130 are
  // listed.
  return [
    '',
    '# Durable continuation checkpoint',
    'Continue from the existing workspace. Do not recreate or overwrite correct retained work.',
    ...line(
      checkpoint?.touchedPaths.slice(0, MOST_LISTED),
      (list) => `Previously touched paths: ${list}`,
    ),
    ...line(
      checkpoint?.completedActionIds.slice(-MOST_LISTED),
      (list) => `Completed action identifiers: ${list}`,
    ),
    ...line(
      safeUserPaths,
      (list) => `Safe user changes detected outside agent-owned paths: ${list}. Preserve them.`,
    ),
  ].join('\n');
}

/** Goes behind the goal of a repair after a session that ended early. */
export const whySessionStopped = (guidance: string): string => `

# Why your previous session stopped
${guidance}
The files you wrote are kept. Continue from the current workspace; do not start over.`;

/** What an agent should do otherwise after its session ended early; undefined for other failures. */
export function sessionEndGuidance(error: unknown): string | undefined {
  // The step limit calls for opposite advice depending on whether any edit was persisted: finish
  // the remaining files, or begin writing at all.
  if (error instanceof AgentStepLimitError) {
    const { maxIterations, persistedEdits, turnsSinceLastEdit } = error;
    return persistedEdits > 0
      ? `It used its ${maxIterations}-step budget after ${persistedEdits} file change(s), and its last ${turnsSinceLastEdit} steps changed nothing. Spend the next steps writing the remaining files, not exploring.`
      : `It used its ${maxIterations}-step budget without writing any file. Start implementing now: write the files the specification lists.`;
  }
  // A blocked action needs a permitted substitute, while any other stall needs a new approach; the
  // reason decides between them.
  if (error instanceof AgentStalledError) {
    return error.reason === 'policy_blocked'
      ? `It kept trying a ${error.action} action the project policy does not allow. Use a permitted alternative (file actions, or a verification command the policy allows) instead.`
      : `It repeated ${error.action} without progress. Take a different approach: act on what you already know and write the implementation.`;
  }
  if (error instanceof AgentVerificationError) {
    return `"${error.command}" still failed with exit code ${error.exitCode}. Read its output, fix the cause in the code, then run it again.`;
  }
  if (error instanceof AgentActionFormatError) {
    return 'Its replies were not valid actions. Reply with exactly one JSON action object per turn.';
  }
  if (error instanceof SpecContinuationLimitError) {
    return `It used ${error.sessions} full sessions and changed ${error.durableFiles} file(s) without finishing. Complete only what is still missing, then call finish.`;
  }
  // Callers have to handle undefined, as it means that the failure has no advice here, not that
  // the session went well.
  return undefined;
}
