/*
 * Runs a coding session as a bounded loop in which each turn gets one answer from the model,
 * parses it, and either finishes or acts on it. What an action yields goes into the history, which
 * is what the model is asked with next. The progress and the history in `setup` are shared with
 * the skip rules, the advice and the stall checks, so the order of steps within a turn matters. A
 * turn that answers undefined lets the loop go on. Too many invalid answers, a stall that nobody
 * resolves and the end of the turns leave as errors.
 */
import { type AgentAction, describeAgentAction, factsOf } from '#shared/agent/actions';
import { type AgentPermissionPolicy, toPermissionPolicy } from '#shared/agent/permissions';
import { truncate } from '#shared/agent/texts';
import { startOf } from '#shared/text/start-of';
import type { StepContext } from '#shared/workflow/step-context';

import { failIfStopped } from '../../step-kit/run-turn';
import { activityScope, agentActivity } from '../activity/agent-activity';
import { activityResultSummary, activityTitle } from '../activity/step-texts';
import { logAgent } from '../log-agent';
import { lastFailureSummary } from '../tools/commands/command-output';
import { MAX_OBSERVATION } from '../tools/outcome';
import { observationSignature } from './action-keys';
import { ModelTurns } from './ask-model';
import { AgentActionFormatError, AgentStepLimitError, type FailedCommand } from './errors';
import { beginRecovery, guide, stallAfterRecovery, stallReason } from './escalation';
import { FinishRules } from './finish-rules';
import { parseAction } from './parse-action';
import type { AgenticCodingOptions } from './progress-policy';
import type { AgenticCodingResult } from './result';
import { ActionRunner } from './run-action';
import { currentRequestIn, type SessionSetup, setUpSession } from './session-setup';
import { chooseAction, type ChosenAction, type Skip, skipOf } from './skip-rules';
import { askToContinueAfterStall } from './stall-question';
import { safeActionAttributes, trace } from './trace';
import { noteOutcome, type TurnOutcome } from './turn-outcome';
import { keepExecutionState } from './workspace-memory';

const DEFAULT_ITERATIONS = 20;
/**
 * Counts failures in a row. Four invalid answers followed by a valid one start again at 0; the
 * fifth in succession ends the session.
 */
const MAX_CONSECUTIVE_INVALID_JSON = 5;
/**
 * Holds for the whole session. Only a question that brought a direction is counted, because
 * without one the session ends anyway.
 */
const MAX_STALL_QUESTIONS = 2;
const MAX_SHOWN_THOUGHT = 2000;
const MAX_LOGGED_THOUGHT = 240;

const CORRECT_FORMAT =
  'Return one JSON object with a supported "action". Example: {"action":"list_files","path":"."}. Do not explain the JSON.';
const TOO_LONG =
  'Your answer was longer than you can write at once, so none of it arrived. Send a smaller action: write the beginning of a long file with write_file, then add to it with patch_file.';
const ONLY_FIRST =
  '\n\n(Only the first action of your answer was carried out. Send the others one by one.)';

/** The end of a command's output says how it ended, so that is shortened in its middle already. */
const asRead = ({ action }: AgentAction, observation: string): string =>
  action === 'run_command' ? observation : truncate(observation, MAX_OBSERVATION);

export interface SessionOptions extends AgenticCodingOptions {
  /** An earlier session of this run has changed something already. */
  readonly hasPriorImplementationOutput?: boolean;
  /** What an earlier session failed at last. */
  readonly initialPendingFailedCommand?: FailedCommand;
}

/**
 * Lets an agent work in the folder of a run: one action of its model after the other, until the work
 * is done. It fails when the turns are used up or the agent does not get on; changes always stay.
 */
export async function runAgenticCoding(
  context: StepContext,
  goal: string,
  maxIterations = DEFAULT_ITERATIONS,
  policy: AgentPermissionPolicy = toPermissionPolicy(),
  options: SessionOptions = {},
): Promise<AgenticCodingResult> {
  failIfStopped(context);
  const setup = await setUpSession(context, goal, options);
  const session = new CodingSession(setup, goal, maxIterations, policy, options);
  // Turns run from 1 up to and including the limit. An invalid answer or a rejected finish uses up
  // a turn like any action does, and with a limit of 0 the model is not asked at all.
  for (let turn = 1; turn <= maxIterations; turn++) {
    const result = await session.takeTurn(turn);
    if (result) return result;
  }
  // The error carries the result so far, so the caller still learns which edits and commands there
  // were.
  throw session.endWithoutFinish();
}

/**
 * One instance serves one session: the count of invalid answers, the runner's commands and its
 * pending failure carry over from turn to turn.
 */
class CodingSession {
  readonly #context: StepContext;
  readonly #scope: string;
  readonly #model: ModelTurns;
  readonly #runner: ActionRunner;
  readonly #finishRules: FinishRules;
  #invalidAnswers = 0;

  constructor(
    private readonly setup: SessionSetup,
    private readonly goal: string,
    private readonly maxIterations: number,
    policy: AgentPermissionPolicy,
    { hasPriorImplementationOutput = false, initialPendingFailedCommand }: SessionOptions,
  ) {
    const { context, progress, resolveSandboxOnce } = setup;
    this.#context = context;
    this.#scope = activityScope(context);
    this.#model = new ModelTurns(setup, maxIterations);
    this.#runner = new ActionRunner(
      context,
      policy,
      progress,
      resolveSandboxOnce,
      initialPendingFailedCommand,
    );
    // Takes the commands of the runner, which therefore has to be built first.
    this.#finishRules = new FinishRules(
      context,
      progress,
      hasPriorImplementationOutput,
      currentRequestIn(goal),
      this.#runner.commands,
    );
  }

  /** Answers the result once the agent has finished. */
  async takeTurn(turn: number): Promise<AgenticCodingResult | undefined> {
    await this.#waitUntilActive();
    const place = `${turn}/${this.maxIterations}`;
    logAgent(this.#context, 'status', `Turn ${place}: asking the model for the next action`);
    agentActivity.emit(this.#scope, { type: 'turn_start', turn });
    const { answer, tokens } = await this.#model.ask(turn);
    // Added before the answer is looked at, so turns with a cut or unreadable answer also count as
    // tokens spent without progress.
    this.setup.progress.tokensSinceLastProgress += tokens;

    // An answer that was cut off shares the counter with invalid JSON: two of these and three of
    // those in a row end the session as well.
    if (answer === undefined) {
      this.#correct(TOO_LONG, turn);
      return undefined;
    }
    const parsed = parseAction(answer);
    if (!parsed) {
      this.#correct(CORRECT_FORMAT, turn);
      return undefined;
    }
    this.#invalidAnswers = 0;
    const { action, text, isFirstOfSeveral } = parsed;
    // Announced before the finish check, because a finish needs a step too, under which its
    // acceptance or rejection appears.
    const step = this.#announce(action, turn);
    if (action.action === 'finish') return this.#finish(action, text, step, turn);
    // The announced step shows the command as the model wrote it. The expanded one is what the
    // skip rules see and what is run.
    await this.#act(this.#expanded(action), text, step, turn, isFirstOfSeveral ? ONLY_FIRST : '');
    return undefined;
  }

  /**
   * Only builds the error and leaves the throwing to the caller. All turns are used up at this
   * point, so the limit itself is reported as the number of iterations.
   */
  endWithoutFinish(): AgentStepLimitError {
    const title = `Reached the ${this.maxIterations}-step limit without calling finish`;
    logAgent(this.#context, 'warning', title);
    this.#model.logUsage();
    const summary = 'The bounded session ended while work was still in progress.';
    return new AgentStepLimitError(
      this.#result(summary, this.maxIterations),
      this.setup.progress.turnsSinceLastEdit,
      this.#runner.pendingFailure,
    );
  }

  /**
   * Checks on both sides of the pause, since a run can also be stopped while it is paused.
   */
  async #waitUntilActive(): Promise<void> {
    failIfStopped(this.#context);
    await this.#context.waitIfPaused();
    failIfStopped(this.#context);
  }

  /**
   * Tells the model how to answer properly, and costs it the turn. Just the correction is handed
   * to the history, not the answer that failed.
   */
  #correct(how: string, iteration: number): void {
    const consecutiveFailures = ++this.#invalidAnswers;
    const attributes = { iteration, consecutiveFailures };
    trace(this.#context, 'model', 'Invalid model action', 'error', attributes);
    // Comes before the correction is added: at the fifth failure there is no further turn that
    // could read it.
    if (consecutiveFailures >= MAX_CONSECUTIVE_INVALID_JSON) {
      throw new AgentActionFormatError(consecutiveFailures);
    }
    const title = 'Model response was not a valid tool action';
    logAgent(this.#context, 'warning', title, 'Requesting a corrected JSON action.');
    this.setup.history.correct(how);
  }

  /** Shows what the model has chosen. Answers the id under which its result will appear. */
  #announce(action: AgentAction, turn: number): string {
    // The turn keeps ids of different turns apart even when they are made within the same
    // millisecond.
    const id = `${Date.now().toString(36)}-${turn}`;
    const { thought } = action;
    agentActivity.emit(this.#scope, {
      type: 'step',
      id,
      turn,
      action: action.action,
      title: activityTitle(action),
      thought: thought && startOf(thought, MAX_SHOWN_THOUGHT),
    });
    if (thought) logAgent(this.#context, 'thought', truncate(thought, MAX_LOGGED_THOUGHT));
    return id;
  }

  #showResult(id: string, ok: boolean, summary: string): void {
    agentActivity.emit(this.#scope, { type: 'step_result', id, ok, summary });
  }

  /**
   * Works on a copy, so the action that was announced keeps its own command. Without a command or
   * without skills the same object comes back.
   */
  #expanded(action: AgentAction): AgentAction {
    const { command } = action;
    const { skills } = this.#context;
    return command && skills ? { ...action, command: skills.expandCommand(command) } : action;
  }

  async #finish(
    action: AgentAction,
    answer: string,
    step: string,
    turn: number,
  ): Promise<AgenticCodingResult | undefined> {
    // The finish rules are told about the last turn, because after it the agent has no chance left
    // to act on a correction.
    const isLastTurn = turn === this.maxIterations;
    const pending = this.#runner.pendingFailure;
    const rejection = await this.#finishRules.reject(action, turn, isLastTurn, pending);
    if (rejection) {
      // Goes into the history ahead of the replacement action below, so the model reads why its
      // finish was turned down before it reads what was done instead.
      this.setup.history.add(rejection.correction, answer);
      this.#showResult(step, false, 'Not finished yet — the agent was told what is missing.');
      const { instead } = rejection;
      // The replacement runs within the same turn and gets a step of its own, as the step of the
      // finish already has its result. It is not expanded by skills.
      if (instead) await this.#act(instead, answer, this.#announce(instead, turn), turn);
      return undefined;
    }
    // A summary of nothing but blanks is replaced as well, not only a missing one.
    const summary = action.summary?.trim() || 'Agent finished.';
    this.#showResult(step, true, activityResultSummary(action, { observation: '', edits: 0 }));
    logAgent(this.#context, 'success', `Finished after ${turn} step(s)`, summary);
    this.#model.logUsage();
    return this.#result(summary, turn);
  }

  async #act(
    action: AgentAction,
    answer: string,
    step: string,
    turn: number,
    note = '',
  ): Promise<void> {
    // Carries out one action or skips it, and then always in this order: note the outcome, keep
    // the state, tell the model, look for a stall, shorten the history. The advice and the stall
    // check read the progress, so they have to come after the outcome is noted.
    const { progress, history, historyBudget } = this.setup;
    const chosen = chooseAction(progress, action);
    logAgent(this.#context, 'model', 'Model chose action', describeAgentAction(action));
    this.#runner.followPolicy();
    const reason = skipOf(progress, chosen);
    // A reason to skip falls away when the model can no longer read the earlier result; otherwise
    // it would be pointed to something that is gone from its history.
    const known = reason && this.#isForgotten(chosen, reason) ? undefined : reason;
    // Files also change without the agent: it must not go on from what was in them.
    const looked =
      known?.why === 'repeated_read_only' && factsOf(action).isForFiles
        ? await this.#runner.run(chosen, turn)
        : undefined;
    // Compares the fresh look with what the same action showed before. If a file reads as it did
    // then, the action still counts as a repeat. If it has changed, the skip is dropped and the
    // new content goes to the model.
    const isSame = looked?.observation === progress.observations.get(chosen.fingerprint);
    const skip = looked && !isSame ? undefined : known;
    if (skip) this.#traceSkip(skip, action, turn);
    // A fresh look that differs is used as the result right here, so the action is not run a
    // second time. A skipped action counts as not successful and as having changed nothing.
    const result = skip
      ? { ...skip, ok: false, hasChanged: false, isRefused: false }
      : (looked ?? (await this.#runner.run(chosen, turn)));
    this.#showResult(step, result.ok, result.summary);
    const outcome: TurnOutcome = { ...result, chosen, skip };
    for (const note of noteOutcome(progress, outcome)) logAgent(this.#context, 'status', ...note);
    // A change takes precedence when the phase is chosen: an edit made during recovery is kept as
    // implementation, and a mere look at that time as recovery.
    keepExecutionState(this.#context, {
      phase: outcome.hasChanged
        ? 'implementation'
        : progress.recoveryReason
          ? 'recovery'
          : 'exploration',
      targets: [...progress.targets],
      persistedChanges: progress.edits,
      lastAction: action.action,
    });
    // A run that breaks off finds it when it goes on.
    if (outcome.hasChanged) this.#context.persistExecutionState?.();

    // An action can take long. If the run was stopped meanwhile, this throws before anything is
    // added to the history.
    await this.#waitUntilActive();
    const advice = this.#advise(action, turn);
    // Shortened by the same function that `#isForgotten` uses for its search. If the two differed,
    // a long observation would look forgotten although it is still there.
    const observation = `Observation:\n${asRead(action, result.observation)}${note}`;
    if (advice) history.add(`${observation}\n\n${advice}`);
    else history.add(observation, answer);
    // Runs before the pruning, so a checkpoint or a direction from the user that it adds is
    // already part of the history that is measured against the budget.
    await this.#escalate(outcome, turn);

    const removedMessages = history.prune(historyBudget);
    if (removedMessages > 0) {
      const retainedMessages = history.messages.length;
      const attributes = { removedMessages, retainedMessages };
      trace(this.#context, 'context', 'Context history compressed', 'info', attributes);
    }
  }

  /** What was removed from the history is as good as never looked at. Nobody is asked twice. */
  #isForgotten({ action, fingerprint }: ChosenAction, { why }: Skip): boolean {
    // Applies only to repeated looks that have an earlier observation. Note that a positive answer
    // also changes the progress.
    const { progress, history } = this.setup;
    const earlier = progress.observations.get(fingerprint);
    if (why !== 'repeated_read_only' || action.action === 'ask_user' || earlier === undefined) {
      return false;
    }
    if (history.holds(asRead(action, earlier))) return false;
    // The repeated look will probably bring the same text. With its old signature still in the set
    // it would be taken for something already seen, although the model has lost it.
    progress.seenSignatures.delete(observationSignature(earlier));
    return true;
  }

  /**
   * Three of the reasons are refusals and are traced as blocked by policy. The others are repeats
   * and are traced as information about the tool.
   */
  #traceSkip({ why }: Skip, action: AgentAction, iteration: number): void {
    const { progress } = this.setup;
    const isBlocked = ['already_refused', 'failing_patch_withheld', 'progress_policy'].includes(
      why,
    );
    trace(
      this.#context,
      isBlocked ? 'policy' : 'tool',
      action.action,
      isBlocked ? 'blocked' : 'info',
      {
        ...safeActionAttributes(action),
        iteration,
        repeatIndex: progress.repeatedActionCount,
        skipped: why,
        phase: progress.recoveryReason ? 'recovery' : 'exploration',
      },
      { durationMs: 0 },
    );
    // Of all skips, only this one also shows up as a warning in the log.
    if (why !== 'repeated_failed_command') return;
    const detail = `${action.command} — nothing changed since it failed; the agent was pointed at the errors.`;
    logAgent(this.#context, 'warning', 'Not re-running an unchanged failing command', detail);
  }

  /**
   * Answers the text that goes to the model along with the observation, or undefined when there is
   * nothing to advise. The stage changes only how the advice is logged and traced; the text comes
   * from `guide`.
   */
  #advise(action: AgentAction, iteration: number): string | undefined {
    const { progress } = this.setup;
    const advice = guide(progress, action);
    if (!advice) return undefined;
    const { stage, text } = advice;
    const isSecond = stage === 2;
    const title = isSecond ? 'Exploration scope constrained' : 'Implementation transition needed';
    logAgent(this.#context, 'warning', title, text);
    const name = isSecond ? 'Broad exploration constrained' : 'Implementation guidance issued';
    trace(this.#context, 'policy', name, 'info', {
      phase: isSecond ? 'recovery' : 'planning',
      iteration,
      turnsWithoutProgress: progress.turnsSinceLastEdit,
      lowInformationActions: progress.lowInformation,
      tokensWithoutProgress: progress.tokensSinceLastProgress,
      targetCount: progress.targets.size,
    });
    return text;
  }

  /** A stuck agent begins anew once. After that the user decides, or the session ends. */
  async #escalate(outcome: TurnOutcome, iteration: number): Promise<void> {
    // The first stall starts the recovery and ends here. During recovery a further stall may still
    // be let pass by `stallAfterRecovery`; if not, the user is asked or the stall is thrown.
    const { progress, history } = this.setup;
    const reason = stallReason(progress, outcome);
    if (!reason) return;
    if (!progress.recoveryReason) {
      const checkpoint = beginRecovery(progress, reason, this.goal);
      history.add(checkpoint);
      logAgent(this.#context, 'warning', 'Starting one bounded recovery turn', checkpoint);
      trace(this.#context, 'policy', 'Constrained implementation recovery', 'info', {
        phase: 'recovery',
        iteration,
        reason,
        targetCount: progress.targets.size,
        tokensWithoutProgress: progress.tokensSinceLastProgress,
      });
      return;
    }
    const stall = stallAfterRecovery(progress, outcome, reason);
    if (!stall) return;
    // No question is asked on the last turn, as no turn would be left to follow the direction.
    // After two directions the next stall isn't asked about either. In both cases the empty object
    // leaves the direction undefined, and the stall is thrown below.
    const { direction, isEnd = false } =
      progress.stallQuestions < MAX_STALL_QUESTIONS && iteration < this.maxIterations
        ? await askToContinueAfterStall(
            this.#context,
            stall.explanation,
            lastFailureSummary(progress.failedCommands, this.#runner.pendingFailure),
          )
        : {};
    // Set before the throw, so whoever catches the error can tell a user who ended the session
    // from one who gave no direction.
    stall.isEndedByUser = isEnd;
    if (!direction) throw stall;
    progress.stallQuestions++;
    // Without fresh counters the values that led to this stall could report the next one before
    // the agent has had time to follow the direction.
    progress.restartCounters();
    progress.noteUserAnswer();
    history.add(
      `The person you are working for says how to continue:\n${direction}\n\nFollow that direction now. Do not repeat the action that stalled.`,
    );
  }

  #result(summary: string, iterations: number): AgenticCodingResult {
    const { commands } = this.#runner;
    // Any exit code other than 0 counts as failed: of 5 commands with 3 zeros, 3 are successful
    // and 2 failed.
    const successfulCommands = commands.filter(({ exitCode }) => exitCode === 0).length;
    return {
      summary,
      edits: this.setup.progress.edits,
      iterations,
      successfulCommands,
      failedCommands: commands.length - successfulCommands,
      commands,
    };
  }
}
