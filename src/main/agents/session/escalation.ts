/*
 * Turns the counters in Progress into ever stronger measures against a session that makes no
 * headway. guide advises and withholds actions, stallReason names the limit that was crossed,
 * beginRecovery starts the constrained phase, and stallAfterRecovery builds the error that ends
 * it. They share state through Progress: the guidance stage, the withheld actions and the recovery
 * reason, which beginRecovery stores and stallAfterRecovery reads later.
 */
import {
  type AgentAction,
  EXPLORING_AGENT_ACTIONS,
  READ_ONLY_AGENT_ACTIONS,
} from '#shared/agent/actions';
import { startOf } from '#shared/text/start-of';

import { AgentStalledError, type StallReason } from './errors';
import type { Progress } from './progress';
import type { TurnOutcome } from './turn-outcome';

// What happens when an agent gets nowhere: advice, then fewer ways to look around, then a fresh
// start from what it knows, and at last the end.

const MAX_REPEATED_READ_ONLY_ACTIONS = 6;
const SHOWN_TARGETS = 6;
const ADVISED_TARGETS = 4;
const GOAL_CHARS = 1000;

/** Advice that the model gets with its next observation. */
export interface Guidance {
  readonly stage: 1 | 2;
  readonly text: string;
}

/** Stage 2 also takes broad exploration away. Each stage comes once until the agent gets on. */
export function guide(progress: Progress, action: AgentAction): Guidance | undefined {
  // A session that owes no change may explore as long as it likes without advice.
  if (!progress.owesChange) return undefined;
  const { policy, turnsSinceLastEdit, lowInformation, tokensSinceLastProgress } = progress;
  // Any one of three signs is enough: turns without an edit, three low-information actions, or 60%
  // of the token budget. With a budget of 50000 that is 30000 tokens.
  const constrains =
    turnsSinceLastEdit >= policy.constrainAfter ||
    lowInformation >= 3 ||
    tokensSinceLastProgress >= Math.floor(policy.noProgressTokenBudget * 0.6);
  // This happens even when no advice follows below, so exploration can be gone before the model
  // reads why.
  if (constrains) progress.withhold(EXPLORING_AGENT_ACTIONS);
  const guides = turnsSinceLastEdit >= policy.guidanceAfter || lowInformation >= 2;
  const stage = constrains ? 2 : 1;
  const text = guides ? adviceFor(progress, action, stage) : undefined;
  // The stage is raised only when there is text to send. Advice held back by adviceFor can
  // therefore still come on a later turn, while stage 1 is never sent after stage 2.
  if (text === undefined || stage <= progress.guidanceStage) return undefined;
  progress.guidanceStage = stage;
  return { stage, text };
}

function adviceFor(
  progress: Progress,
  { action, path }: AgentAction,
  stage: 1 | 2,
): string | undefined {
  const scope = `Known target scope: ${targetsText(progress)}.`;
  const next = concreteNextStep(progress);
  // Repetition goes first, since it calls for more specific advice than the general texts below,
  // above all for a patch whose old text does not match.
  if (progress.repeatedActionCount >= 3) {
    return [
      `STALL RECOVERY: You have repeated the same ${action} action ${progress.repeatedActionCount} times without progress. Do not repeat it again.`,
      ...(action === 'patch_file'
        ? [
            `The "old_str" is evidently not present as written. Read ${path || 'the file'} again and copy the text verbatim, or — if the change rewrites most of the file, as reformatting does — send the finished content with write_file instead of patching fragment by fragment.`,
          ]
        : []),
      scope,
      next,
    ].join(' ');
  }
  // Two low-information actions can ask for guidance this early, but a few turns of reading are
  // normal before the first edit.
  if (progress.turnsSinceLastEdit < 4) return undefined;
  const [name, limits] =
    stage === 2
      ? [
          'CONSTRAINED RECOVERY',
          'Broad list/search/fetch actions are temporarily unavailable; use one specific target read only if it is necessary to construct a safe edit.',
        ]
      : [
          'IMPLEMENTATION TRANSITION',
          'Avoid broad repository discovery unless a concrete blocker requires it.',
        ];
  return `${name}: Inspection has not yet produced a task-relevant workspace change. ${scope} ${next} ${limits}`;
}

const targetsText = ({ targets }: Progress): string =>
  [...targets].slice(0, SHOWN_TARGETS).join(', ') || 'no file is confirmed yet';

export const concreteNextStep = ({ targets }: Progress): string =>
  targets.size > 0
    ? `Proceed with a safe patch to the relevant existing target (${[...targets].slice(0, ADVISED_TARGETS).join(', ')}), or perform one narrowly scoped read needed to construct that patch.`
    : 'Identify the smallest relevant existing target, then patch it; create a file or directory only when the requested deliverable does not already exist.';

/** Why the agent should begin anew, or undefined while it gets on. */
export function stallReason(
  progress: Progress,
  { chosen, hasChanged }: TurnOutcome,
): StallReason | undefined {
  // The limits lie above those in guide for low information (5 against 3) and tokens (the whole
  // budget against 60%), so that advice has a chance to work first. When several are crossed, the
  // first match gives the reason.
  const { policy, tokensSinceLastProgress, lowInformation, turnsSinceLastEdit } = progress;
  if (progress.owesChange) {
    if (tokensSinceLastProgress >= policy.noProgressTokenBudget) return 'token_no_progress';
    if (lowInformation >= 5) return 'redundant_exploration';
    if (turnsSinceLastEdit >= policy.recoverAfter) return 'no_write_progress';
  }
  // This holds even for a session that owes no change: the sixth sighting of an action stalls it,
  // unless the turn changed something.
  return !hasChanged && chosen.timesSeen >= MAX_REPEATED_READ_ONLY_ACTIONS
    ? 'repeated_action'
    : undefined;
}

/** Has the agent change something now, after one more look at a file. Answers what it should know. */
export function beginRecovery(progress: Progress, reason: StallReason, goal: string): string {
  // Kept so that a later stall is reported with the reason that began the recovery, not with
  // whichever limit is crossed at the end.
  progress.recoveryReason = reason;
  // Reading a file stays possible, because a patch needs the exact text that it replaces.
  progress.withhold(READ_ONLY_AGENT_ACTIONS.filter((name) => name !== 'read_file'));
  return [
    '# Constrained recovery checkpoint',
    `Goal: ${startOf(goal, GOAL_CHARS)}`,
    `Known target files: ${targetsText(progress)}`,
    `Persisted workspace changes: ${progress.edits}`,
    `Reason: ${reason}; ${progress.turnsSinceLastEdit} action(s) and ~${progress.tokensSinceLastProgress} tokens since productive progress.`,
    'Broad exploration is temporarily unavailable. Make one safe task-relevant mutation using the known context. If one exact target read is indispensable, read only that file/range. If a real external blocker remains, call finish and state it clearly instead of searching again.',
  ].join('\n');
}

/** The end of a session that did not recover, unless the turn was a fresh attempt. */
export function stallAfterRecovery(
  progress: Progress,
  outcome: TurnOutcome,
  current: StallReason,
): AgentStalledError | undefined {
  const { chosen, hasChanged } = outcome;
  const { action } = chosen.action;
  const repeats = !hasChanged && chosen.timesSeen >= MAX_REPEATED_READ_ONLY_ACTIONS;
  // An action that can do more than read counts as a fresh attempt and lets the session go on,
  // unless it is the sixth repeat without a change.
  if (!repeats && !READ_ONLY_AGENT_ACTIONS.includes(action)) return undefined;
  // The first read after recovery is let through and uses up the allowance. The next one finds
  // read_file withheld and ends the session.
  if (!repeats && action === 'read_file' && !progress.withheld.has(action)) {
    progress.withhold([action]);
    return undefined;
  }
  const reason = progress.recoveryReason ?? current;
  // Each reason is reported with its own counter, since the error's message puts the number into a
  // sentence about tokens, actions or repeats.
  const attempts = {
    token_no_progress: progress.tokensSinceLastProgress,
    redundant_exploration: progress.lowInformation,
    repeated_action: chosen.timesSeen,
    no_write_progress: progress.turnsSinceLastEdit,
    policy_blocked: progress.refusalsServed,
  }[reason];
  return new AgentStalledError(reason, attempts, action);
}
