/*
 * Takes one chosen action through the checks, the tool and the bookkeeping, and turns whatever
 * comes of it into an observation for the model. A run checks for repeats and permission first,
 * then executes the tool, counts its edits and exit code, saves a checkpoint and traces the
 * outcome. Refusals and ordinary errors come back as results, while a cancellation or a checkpoint
 * that could not be saved is thrown on. The counts live in the Progress object that the caller
 * passes in; the evidence of commands and the pending failure stay on the runner from one action
 * to the next.
 */
import { factsOf } from '#shared/agent/actions';
import type { AgentPermissionPolicy } from '#shared/agent/permissions';
import type { CommandEvidence } from '#shared/agent/run-hooks';
import { inSingleBlanks, truncate } from '#shared/agent/texts';
import { messageOf } from '#shared/errors';
import { startOf } from '#shared/text/start-of';
import { WorkflowBlockedError, WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { activityResultSummary } from '../activity/step-texts';
import { assertAgentActionAllowed, policyStand } from '../guard/guard';
import { logAgent } from '../log-agent';
import type { ToolOutcome, WriteObstacle } from '../tool';
import type { SandboxResolver } from '../tools/commands/run-command';
import { executeTool } from '../tools/execute-tool';
import { SeenFiles } from '../tools/files/seen-files';
import { assertNotDoneBefore, checkpointSuccessfulAgentAction, hasFailed } from './checkpoint';
import { AgentCheckpointPersistenceError, type FailedCommand } from './errors';
import { isFailedCheck } from './failed-check';
import type { Progress } from './progress';
import type { ChosenAction } from './skip-rules';
import { safeActionAttributes, trace } from './trace';
import { noteCommand, noteRefusal } from './turn-outcome';

const EVIDENCE_COMMAND_CHARS = 500;
const TRACED_COMMAND_CHARS = 200;
const FAILURE_SUMMARY_CHARS = 240;

export interface ActionResult {
  readonly observation: string;
  /**
   * Independent of `ok`: a command that edits files and then exits with 1 has changed something
   * and is still not ok.
   */
  readonly hasChanged: boolean;
  readonly isRefused: boolean;
  readonly obstacle?: WriteObstacle | undefined;
  /** For the screens. */
  readonly ok: boolean;
  readonly summary: string;
}

/** Runs the actions of a session, and keeps what its commands came to. */
export class ActionRunner {
  readonly commands: CommandEvidence[] = [];
  /** The command whose failure stands between the agent and its end. */
  pendingFailure: FailedCommand | undefined;
  readonly #seenFiles = new SeenFiles();
  /**
   * The policy as last read. The policy object stays the same while its contents may change, so
   * followPolicy reads it anew and compares.
   */
  #policyStand: string;

  constructor(
    private readonly context: StepContext,
    private readonly policy: AgentPermissionPolicy,
    private readonly progress: Progress,
    private readonly resolveSandboxOnce: SandboxResolver,
    initialFailure: FailedCommand | undefined,
  ) {
    // A failure from before this session counts like one of its own, and the same command has to
    // succeed here to clear it.
    this.pendingFailure = initialFailure;
    this.#policyStand = policyStand(policy);
  }

  /** What was refused may pass once the user has changed what the agent may do. */
  followPolicy(): void {
    const stand = policyStand(this.policy);
    // Only a real difference clears the refusals. Clearing them on each call would also drop the
    // remembered failed writes, which forgetRefusals empties too.
    if (stand !== this.#policyStand) this.progress.forgetRefusals();
    this.#policyStand = stand;
  }

  /** Whatever goes wrong is for the model to read, unless the session cannot go on. */
  async run(chosen: ChosenAction, iteration: number): Promise<ActionResult> {
    const { action } = chosen;
    const startedAt = performance.now();
    // The time runs from before the checks, so the traced duration includes waiting for them and
    // not just the tool.
    const observe = (
      status: 'ok' | 'error' | 'blocked',
      outcome: Partial<ToolOutcome>,
      more: Readonly<Record<string, unknown>> = {},
    ) => {
      const category = factsOf(action).isForFiles ? 'file' : 'tool';
      trace(
        this.context,
        status === 'blocked' ? 'policy' : category,
        action.action,
        status,
        {
          ...safeActionAttributes(action, outcome.edits, outcome.commandExitCode),
          iteration,
          repeatIndex: chosen.repeatIndex,
          ...more,
        },
        { durationMs: Math.round(performance.now() - startedAt) },
      );
    };
    try {
      // Both checks come before the tool. If either throws, control goes to the catch below and
      // the action has not touched the workspace.
      await assertNotDoneBefore(this.context, chosen, this.progress.edits > 0);
      await assertAgentActionAllowed(this.policy, action, this.context);
      const outcome = await executeTool({
        context: this.context,
        root: this.context.workspaceDir,
        action,
        policy: this.policy,
        resolveSandboxOnce: this.resolveSandboxOnce,
        seenFiles: this.#seenFiles,
      });
      // Counted before the checkpoint is awaited: the change is in the workspace by now, and the
      // counts have to include it even if saving throws.
      this.#noteEdits(chosen, outcome, iteration);
      await checkpointSuccessfulAgentAction(this.context, chosen, iteration, outcome);
      // A tool can report a failure in its observation without throwing, so the text decides the
      // traced status here.
      observe(hasFailed(outcome.observation) ? 'error' : 'ok', outcome);
      // An outcome without an exit code, as from a file action, counts as ok; otherwise only exit
      // code 0 does.
      return {
        observation: outcome.observation,
        hasChanged: outcome.edits > 0,
        isRefused: false,
        obstacle: outcome.obstacle,
        ok: (outcome.commandExitCode ?? 0) === 0,
        summary: activityResultSummary(action, outcome),
      };
    } catch (error) {
      // These two have to leave before the general handling. As an observation they would be mere
      // text for the model, and the session would carry on.
      if (error instanceof WorkflowCancelledError) throw error;
      if (error instanceof AgentCheckpointPersistenceError) throw error;
      const isRefused = error instanceof WorkflowBlockedError;
      const errorType = error instanceof Error ? error.name : 'Error';
      observe(isRefused ? 'blocked' : 'error', {}, { errorType });
      const message = messageOf(error);
      logAgent(this.context, 'warning', isRefused ? 'Not allowed' : 'Failed', message);
      // The model gets the message at full length, with a refusal going through noteRefusal so
      // that it is remembered. Only the summary for the screens is shortened.
      return {
        observation: isRefused ? noteRefusal(this.progress, chosen, message) : `Error: ${message}`,
        hasChanged: false,
        isRefused,
        ok: false,
        summary: truncate(
          `${isRefused ? 'Not allowed' : 'Failed'}: ${message}`,
          FAILURE_SUMMARY_CHARS,
        ),
      };
    }
  }

  #noteEdits(chosen: ChosenAction, outcome: ToolOutcome, iteration: number): void {
    const { edits, commandExitCode, observation } = outcome;
    // Has to be worked out before the addition below. With no edits so far and an outcome of 2, it
    // is true and the total becomes 2; for later outcomes it stays false.
    const isFirstChange = edits > 0 && this.progress.edits === 0;
    this.progress.edits += edits;
    // Compared with undefined because exit code 0 has to be noted as well. Both calls see a total
    // that already includes the edits of this command.
    if (commandExitCode !== undefined) {
      noteCommand(this.progress, chosen, commandExitCode, observation);
      this.#noteExit(chosen.action.command ?? '', commandExitCode, observation, iteration);
    }
    if (!isFirstChange) return;
    logAgent(
      this.context,
      'status',
      'Implementation phase started',
      `Recorded ${edits} task-relevant workspace change(s). Exploration safeguards reset; targeted verification remains available.`,
    );
    trace(this.context, 'policy', 'First implementation change recorded', 'ok', {
      phase: 'implementation',
      iteration,
      action: chosen.action.action,
      editCount: edits,
      targetCount: this.progress.targets.size,
    });
  }

  /**
   * Keeps the evidence and moves the pending failure. Say `npm test` exits with 1 and counts as a
   * failed check: it becomes pending. A later `npm run build` that exits with 0 leaves it pending,
   * and only `npm test` with exit code 0 clears it.
   */
  #noteExit(command: string, exitCode: number, output: string, iteration: number): void {
    const evidence: CommandEvidence = {
      command: startOf(command, EVIDENCE_COMMAND_CHARS),
      exitCode,
      outputSummary: `Exited with code ${exitCode}`,
    };
    this.commands.push(evidence);
    // The bag belongs to the context, so this list can outlast the runner, whose own list covers
    // its session alone.
    (this.context.bag.assuranceCommandEvidence ??= []).push(evidence);
    if (exitCode !== 0) {
      // The whole command is kept, not the shortened one of the evidence, since it is compared
      // with later commands. A failure that is no failed check leaves an earlier pending one in
      // place.
      if (isFailedCheck(command, output)) this.pendingFailure = { exitCode, command };
      return;
    }
    const pending = this.pendingFailure?.command;
    if (pending !== undefined && inSingleBlanks(pending) === inSingleBlanks(command)) {
      this.pendingFailure = undefined;
    }
    if (this.progress.edits > 0) {
      trace(this.context, 'policy', 'Implementation verification passed', 'ok', {
        phase: 'verification',
        iteration,
        command: startOf(command, TRACED_COMMAND_CHARS),
        persistedChanges: this.progress.edits,
      });
    }
  }
}
