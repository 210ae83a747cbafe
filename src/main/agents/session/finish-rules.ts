/*
 * Decides what happens when the agent calls finish: accept it, send it back with a correction, run
 * another action in its place, or end the session with an error. The checks go from hard to soft:
 * a failed command first, then a missing change, then a summary that leaves work to the user. The
 * counters live in the instance, so one instance must serve the whole session. Each rejection is
 * traced and logged before the agent reads it.
 */
import { relative, sep } from 'node:path';

import type { AgentAction } from '#shared/agent/actions';
import type { CommandEvidence } from '#shared/agent/run-hooks';
import { startOf } from '#shared/text/start-of';
import type { StepContext } from '#shared/workflow/step-context';

import { runService } from '../../workspaces/run/run-service';
import { logAgent } from '../log-agent';
import { AgentVerificationError, type FailedCommand } from './errors';
import { concreteNextStep } from './escalation';
import { asksHow, HAND_OFF_CORRECTIONS, handsWorkBack } from './hand-off';
import type { Progress } from './progress';
import { trace } from './trace';

/**
 * Shared by all kinds of hand-off. The third such finish is accepted, so a wrong guess about the
 * summary cannot hold the session up for good.
 */
const MAX_HANDOFF_REJECTIONS = 2;
/** Each further answer would cost as much as the whole history, and say the same. */
const MAX_FINISHES_IN_A_ROW = 5;
const TRACED_COMMAND_CHARS = 200;

/** Why the agent is not ready yet, and what it reads about that. */
export interface Rejection {
  readonly correction: string;
  /** What happens in place of the finish. */
  readonly instead?: AgentAction;
}

/** Decides whether an agent that says it is ready, is. */
export class FinishRules {
  #hasRejectedEmptyFinish: boolean;
  #handOffs = 0;
  /** With a check that has not passed. */
  #finishesInARow = 0;
  /**
   * The turn of the last finish that met a failed check, by which the next one tells whether it
   * follows directly.
   */
  #lastFinish = 0;

  constructor(
    private readonly context: StepContext,
    private readonly progress: Progress,
    hasPriorImplementationOutput: boolean,
    /** What the user wants now. */
    private readonly request: string,
    /** What the session has run so far. */
    private readonly commands: readonly CommandEvidence[],
  ) {
    // Work from an earlier session counts as if the empty finish had been rejected already, so a
    // continued session may finish without a new change.
    this.#hasRejectedEmptyFinish = hasPriorImplementationOutput;
  }

  /** Answers undefined when the finish is accepted. */
  async reject(
    action: AgentAction,
    iteration: number,
    isLastTurn: boolean,
    pending: FailedCommand | undefined,
  ): Promise<Rejection | undefined> {
    if (pending) {
      // Only finishes on consecutive turns add up. Finishes on turns 7 to 11 reach five and end
      // the session, while one on turn 13 after turn 11 starts again at 1.
      this.#finishesInARow = iteration === this.#lastFinish + 1 ? this.#finishesInARow + 1 : 1;
      this.#lastFinish = iteration;
      const isFinal = this.#finishesInARow >= MAX_FINISHES_IN_A_ROW;
      // On the last turn no repair could follow, so the failure is thrown instead of sent back.
      // Only the fifth finish in a row marks it as final.
      if (isLastTurn || isFinal) {
        throw new AgentVerificationError(pending, action.summary?.trim(), isFinal);
      }
      return this.#rejectFailedCheck(pending, iteration);
    }
    // Without a failed check, the last turn is accepted as it is, since the agent would have no
    // turn left to act on a correction.
    if (isLastTurn) return undefined;
    // Rejected only once: a request that needs just an answer gets through on the second finish,
    // as the correction tells the agent.
    if (this.progress.owesChange && !this.#hasRejectedEmptyFinish) {
      return this.#rejectEmptyFinish(iteration);
    }
    return this.#rejectHandOff(action.summary ?? '', iteration);
  }

  #rejectFailedCheck({ command, exitCode }: FailedCommand, iteration: number): Rejection {
    const check = command.trim() || 'the latest verification command';
    const correction = `REJECTED: ${check} exited with code ${exitCode}, so the work is not ready to finish. Inspect the failure output, repair the implementation, then run the same check again. Only call finish after that check exits successfully. Do not ask the user to retry a problem you can repair in this session.`;
    trace(this.context, 'policy', 'Completion rejected after a failed check', 'info', {
      iteration,
      exitCode,
      command: startOf(command, TRACED_COMMAND_CHARS),
    });
    const title = 'A check did not pass; continuing repair';
    logAgent(this.context, 'warning', title, correction);
    return { correction };
  }

  #rejectEmptyFinish(iteration: number): Rejection {
    this.#hasRejectedEmptyFinish = true;
    const name = 'Completion claimed with no task-relevant workspace change';
    trace(this.context, 'policy', name, 'info', { iteration, edits: this.progress.edits });
    logAgent(
      this.context,
      'warning',
      'Rejecting an empty completion',
      'The agent reported completion without a task-relevant workspace change. Asking it to implement the request before finishing.',
    );
    return {
      correction: `REJECTED: you called finish, but this implementation session has not made a task-relevant workspace change. Requirements documents under specs/ and skills/ are read-only and never count as implementation. ${concreteNextStep(this.progress)} Use patch_file for an existing target, write_file only for a genuinely new/replaced artifact, or another appropriate mutation such as rename/delete. Only call finish once the requested implementation exists. If the request asks only for an answer, call finish again with it.`,
    };
  }

  async #rejectHandOff(summary: string, iteration: number): Promise<Rejection | undefined> {
    // Only commands that succeeded count as done when the summary is judged.
    const done = this.commands.filter(({ exitCode }) => exitCode === 0);
    // A user who asks how to do something wants instructions, so these are no hand-off.
    const kind = asksHow(this.request)
      ? undefined
      : handsWorkBack(
          summary,
          done.map(({ command }) => command),
        );
    if (!kind || this.#handOffs >= MAX_HANDOFF_REJECTIONS) return undefined;
    this.#handOffs++;
    // The first hand-off gets only a correction. If the second is about starting the app, the
    // start command is looked up and run for the agent.
    const start =
      kind === 'start' && this.#handOffs === MAX_HANDOFF_REJECTIONS
        ? await startCommand(this.context.workspaceDir)
        : undefined;
    trace(this.context, 'policy', 'Completion handed work back to the user', 'info', {
      iteration,
      kind,
      takenOver: start !== undefined,
    });
    // Also reached when no start command could be found, so the agent is asked once more to do it
    // itself.
    if (!start) {
      const title = 'Not finished: the agent handed the work back';
      logAgent(this.context, 'warning', title, 'Asking it to do the step itself.');
      return { correction: HAND_OFF_CORRECTIONS[kind] };
    }
    const detail = `${start.label} — the agent handed this back twice.`;
    logAgent(this.context, 'warning', 'Starting the app for the agent', detail);
    return {
      correction: `Orvane is starting the application for you with its own start command (${start.label}). Read the result, check it with fetch_url, fix anything that fails, then finish with the URL.`,
      instead: start.action,
    };
  }
}

/** How the Run button would start the project, if it can. */
async function startCommand(
  root: string,
): Promise<{ readonly label: string; readonly action: AgentAction } | undefined> {
  // A failed lookup counts like a project without a start command, so it cannot break the finish.
  const plan = await runService.suggestStartCommand(root).catch(() => null);
  if (!plan) return undefined;
  const { command, label, port } = plan;
  // Relative to the workspace, as in "web" for a plan in its web folder. At the root it is empty,
  // and then, as for a folder outside, no cwd is passed on.
  const folder = relative(root, plan.cwd);
  return {
    label,
    action: {
      action: 'run_command',
      thought: `Start the application (${label})`,
      command,
      background: true,
      ...(port && { port }),
      ...(folder && !folder.startsWith('..') && { cwd: folder.replaceAll(sep, '/') }),
    },
  };
}
