/*
 * Works out the goal, the permissions and a context of its own for the agent, then hands them to a
 * run that can go on over several sessions. On success the summary and the number of edits go into
 * the results of the run. Success and failure both leave a note in the workspace memory. A failure
 * that another attempt cannot change is turned into a `NonRetryableError`, and other errors go on
 * as they came.
 */
import { messageOf, NonRetryableError } from '#shared/errors';
import { normaliseSandboxEngine, normaliseSandboxMode } from '#shared/toolchains/sandbox';
import type { WorkflowStep } from '#shared/workflow/definition';
import { isRecord } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { agentPermissionPolicy, stepPolicyRestriction } from '../../agents/guard/run-policy';
import { logAgent } from '../../agents/log-agent';
import { runAgenticCodingWithContinuation } from '../../agents/session/continuation';
import { AgentStalledError, AgentVerificationError } from '../../agents/session/errors';
import { answerWithChecks } from '../../agents/session/known-checks';
import { truncateInline } from '../../step-kit/configuration-preview';
import { stepResultKey } from '../../step-kit/result-keys';
import { withModel } from '../../step-kit/step-gateway';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { vibeMemoryService } from '../../tasks/vibe-memory-service';
import { resolveWorkflowRepoDir } from '../support/run-repository';
import { resolveStepToolchainPaths } from '../support/toolchain-paths';

/**
 * The limit of turns holds for one session, so sessions multiply it: with the default of 20, eight
 * sessions make up to 160 turns.
 */
const MAX_SESSIONS = 8;
const DEFAULT_TURNS = 20;
const MAX_TURNS = 60;
const DEFAULT_CONTEXT_TOKENS = 100_000;
const MIN_CONTEXT_TOKENS = 1000;
const MAX_CONTEXT_TOKENS = 2_000_000;
const SHOWN_GOAL_CHARS = 120;

/** Lets the coding agent work on the run's repository until its goal is reached. */
export const handler: StepHandler = {
  type: 'AGENTIC_CODING',
  async execute(step, context) {
    const inputs = new StepInputs(step.inputs, context);
    const { task, bag, log } = context;
    // Takes the first of these that is not empty, so a blank goal in the step does not leave the
    // agent without one.
    const goal = inputs.textOr(
      'goal',
      'Goal',
      bag.prompt || task.prompt || task.description || task.name,
    );
    // Only the first provider decides which stored policy applies. Without a provider the id is
    // undefined.
    const [provider] = context.providers;
    // Joins three sources: the policy of the provider, the restrictions in the step, and the
    // approval mode of the task. The step can narrow what the provider allows, but not widen it.
    const policy = agentPermissionPolicy({
      providerId: provider?.id,
      restrictTo: stepPolicyRestriction(step.inputs),
      approvalMode: isRecord(task.input) ? task.input.approvalMode : undefined,
    });
    // From here on the agent gets this copy, while the step keeps using the original for its log
    // and results.
    const agentContext = contextForAgent(step, inputs, context);
    const { workspaceDir } = agentContext;

    // Read here only for the log. The override itself takes effect in `contextForAgent`.
    const model = inputs.text('model');
    if (model) log.info(`Using model override: ${model}`);
    if (workspaceDir !== context.workspaceDir) {
      log.info(`Agentic coding workspace resolved to repository: ${workspaceDir}`);
    }
    const shownGoal = goal.slice(0, SHOWN_GOAL_CHARS);
    log.info(`▶ Agentic coding session started (goal: ${shownGoal}…).`);
    const permissions = `${policy.approvalMode}, tools: ${policy.toolScope}, commands: ${policy.commandPolicy}`;
    logAgent(context, 'status', `Permissions: ${permissions}`);

    try {
      const { result } = await runAgenticCodingWithContinuation({
        ctx: agentContext,
        goal,
        policy,
        workspaceRoot: workspaceDir,
        maxTurnsPerSession: turnLimit(inputs),
        maxSessions: MAX_SESSIONS,
        intent: 'implementation',
        // Either sign is enough to stop the agent: the flag of the run or its abort signal.
        isCancelled: () => context.isCancelled() || context.signal.aborted,
        onContinue({ session, maxSessions, durableChanges }) {
          const title = `Still making durable progress; continuing in session ${session}/${maxSessions} (${durableChanges} changed file(s) retained).`;
          logAgent(context, 'status', title);
        },
      });
      const { edits, iterations } = result;
      const summary = answerWithChecks(result);
      bag.results[stepResultKey(step, 'agenticSummary')] = summary;
      // A missing or unreadable count gives NaN, which `|| 0` turns into 0. With 2 edits from
      // before and 1 new one the total is 3.
      bag.results.totalEdits = (Number(bag.results.totalEdits) || 0) + edits;
      const told = [
        `[success] ${summary}`,
        `[edit] Agentic workflow edits -- ${edits} file change(s)`,
        `[verification] Agentic workflow iterations -- ${iterations} step(s)`,
      ];
      // This stands inside the `try`, but `recordAgenticMemory` catches its own errors, so
      // finished work cannot turn into a failure here.
      recordAgenticMemory(context, goal, told.join('\n'), 'done');
      log.info(`Agentic coding complete — ${edits} file change(s) over ${iterations} step(s).`);
    } catch (error) {
      // The agent may claim success although its last check failed, so its words are logged as a
      // warning and not published as a result.
      if (error instanceof AgentVerificationError && error.summary) {
        logAgent(context, 'warning', 'What the agent says it has done', error.summary);
      }
      recordAgenticMemory(context, goal, `Agentic coding failed: ${messageOf(error)}`, 'error');
      // Another attempt would ask the same user the same question, or end with the same check.
      const isFinal =
        (error instanceof AgentStalledError && error.isEndedByUser) ||
        (error instanceof AgentVerificationError && error.isFinal);
      // The message stays the same and the first error is kept as the cause. Errors that are not
      // final keep their type.
      throw isFinal ? new NonRetryableError(error.message, { cause: error }) : error;
    }
  },
  summary: (settings) => ({
    goal: truncateInline(settings.shown('goal'), 120) || 'no goal configured',
    model: settings.model,
    commandPolicy: settings.filled('commandPolicy', 'safe'),
  }),
};

/**
 * Needs `min` to be no greater than `max`, or the result is `max` even where that is below `min`.
 */
const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max);

/**
 * 0 and a missing number both mean the default, because `||` skips them. So 100 gives 60, 0 gives
 * 20, 2.7 gives 2, and -5 gives 1.
 */
const turnLimit = (inputs: StepInputs): number =>
  clamp(Math.trunc(inputs.number('maxIterations') || DEFAULT_TURNS), 1, MAX_TURNS);

/** The run as the agent sees it: in its repository, and with the tools that the step names. */
function contextForAgent(
  { inputs: given }: WorkflowStep,
  inputs: StepInputs,
  context: StepContext,
): StepContext {
  const { nodePath, pythonPath, javaPath } = resolveStepToolchainPaths(given, context);
  // Unlike the turns, 0 is not replaced by the default here: `??` lets it through, and the limit
  // below raises it to 1000.
  const tokens = Math.trunc(inputs.number('maxContextTokens') ?? DEFAULT_CONTEXT_TOKENS);
  // A shallow copy: providers and settings are replaced for the agent alone, while the bag is
  // still the one of the run. Empty texts become null, so that a blank field counts as not set.
  return {
    ...context,
    workspaceDir: resolveWorkflowRepoDir(context),
    providers: withModel(context.providers, inputs.text('model')),
    settings: {
      ...context.settings,
      maxContextTokens: clamp(tokens, MIN_CONTEXT_TOKENS, MAX_CONTEXT_TOKENS),
      buildSandboxMode: normaliseSandboxMode(given.sandboxMode),
      buildSandboxEngine: normaliseSandboxEngine(given.sandboxEngine),
      buildSandboxImage: inputs.text('sandboxImage') || null,
      buildSandboxMemory: inputs.text('sandboxMemory') || null,
      buildSandboxCpus: inputs.text('sandboxCpus') || null,
      toolchainNodePath: nodePath || null,
      toolchainPythonPath: pythonPath || null,
      toolchainJavaPath: javaPath || null,
    },
  };
}

/** What was done is worth remembering, but no reason for the step to fail. */
function recordAgenticMemory(
  { task, log, redact }: StepContext,
  goal: string,
  told: string,
  status: 'done' | 'error',
): void {
  try {
    // Goal and report are redacted before they are stored, since both can contain secrets of the
    // run.
    const memory = vibeMemoryService.recordRun(task, redact(goal), redact(told), status);
    log.info(`Workspace memory updated: ${memory.title}`);
  } catch (error) {
    log.warn(`Workspace memory could not be updated: ${messageOf(error)}`);
  }
}
