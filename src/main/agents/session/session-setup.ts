/*
 * Builds all that a session needs before the model's first turn: the context with skills, the
 * token budget, the progress policy, the conversation and the sandbox resolver. The history budget
 * is worked out first, because the policy, the skill catalog and the loaded skills are all sized
 * by it. Slow lookups then run side by side, and their results go into the system prompt or the
 * opening message. These two texts start the History, which keeps them however much it prunes
 * later.
 */
import {
  AGENT_ACTION_NAMES,
  type AgentActionName,
  factsOf,
  OPTIONAL_AGENT_ACTIONS,
} from '#shared/agent/actions';
import { startOf } from '#shared/text/start-of';
import type { StepContext } from '#shared/workflow/step-context';

import { mcpManager } from '../../mcp/mcp-manager';
import type { AiGateway } from '../../providers/gateway/ai-gateway';
import { createSkillRuntime } from '../../skills/skill-runtime';
import { knowledgeContext } from '../../knowledge/knowledge-context';
import { runGateway } from '../../step-kit/step-gateway';
import { logAgent } from '../log-agent';
import { createLazySandboxResolver, type SandboxResolver } from '../tools/commands/run-command';
import { buildSymbolContext, fileTree } from '../../workspaces/files/folder-scans';
import { agenticHistoryBudgetForChain, History } from './history';
import { openingMessage } from './opening-message';
import { Progress } from './progress';
import { type AgenticCodingOptions, agentProgressPolicy } from './progress-policy';
import { systemPrompt } from './system-prompt';
import { trace } from './trace';
import { earlierTargets, workflowMemorySection } from './workspace-memory';

const MATCHED_REQUEST_CHARS = 4000;

export interface SessionSetup {
  /** The run's, with the skills that the agent can use. */
  readonly context: StepContext;
  readonly gateway: AiGateway;
  readonly history: History;
  /**
   * In tokens: 60% of the context setting, and at most 6000 if a provider of the chain runs
   * locally. A setting of 32,000 gives 19,200, or 6000 with a local one.
   */
  readonly historyBudget: number;
  readonly progress: Progress;
  readonly resolveSandboxOnce: SandboxResolver;
  /** What this session offers beside the usual actions. */
  readonly optionalActions: readonly AgentActionName[];
}

/** Gathers what the agent should know before its first turn. */
export async function setUpSession(
  given: StepContext,
  goal: string,
  options: AgenticCodingOptions,
): Promise<SessionSetup> {
  const root = given.workspaceDir;
  const skills = given.skills ?? createSkillRuntime({ workspaceRoot: root });
  // A copy, so the caller's context does not gain the skills. It is shallow: what the bag collects
  // still reaches the caller.
  const context: StepContext = { ...given, skills };
  // With an empty catalog, the actions that are offered only in sessions with skills drop out.
  const optionalActions = OPTIONAL_AGENT_ACTIONS.filter(
    (action) =>
      skills.catalog.length > 0 || factsOf({ action }).offered !== 'in sessions with skills',
  );

  const historyBudget = agenticHistoryBudgetForChain(
    context.providers,
    context.settings.maxContextTokens,
  );
  // The policy judges the current request alone. Words such as "whole project" or file names in
  // the history before it would otherwise change the complexity and the targets.
  const currentRequest = currentRequestIn(goal);
  const policy = agentProgressPolicy(currentRequest, options, historyBudget);
  const progress = new Progress(policy, earlierTargets(context));

  // The same resolver answers which system commands run on and later serves the commands
  // themselves, so both go by one sandbox.
  const resolveSandboxOnce = createLazySandboxResolver(context);
  // Only the file listing has a replacement here; if another of these rejects, the setup rejects
  // with it. The last one yields nothing that is used, but has to be awaited before
  // mcpManager.tools() is read below.
  const [system, knowledge, files, symbols] = await Promise.all([
    commandSystem(resolveSandboxOnce),
    knowledgeContext(startOf(currentRequest, MATCHED_REQUEST_CHARS)),
    fileTree(root).catch(() => '(They could not be listed. Use list_files.)'),
    buildSymbolContext(root),
    // A run that goes on after a restart would be told of no tools.
    mcpManager.untilStarted(),
  ]);
  const memory = workflowMemorySection(context, goal);
  trace(context, 'memory', 'Grounding context loaded', 'ok', {
    knowledgeChars: knowledge.length,
    memoryChars: memory.length,
  });
  const { implementationRequired, complexity, requestTargets } = policy;
  trace(context, 'policy', 'Agent progress policy initialized', 'info', {
    phase: implementationRequired ? 'exploration' : 'analysis',
    intent: implementationRequired ? 'implementation' : 'analysis',
    complexity,
    targetCount: requestTargets.length,
    recoveryTurn: policy.recoverAfter,
    noProgressTokenBudget: policy.noProgressTokenBudget,
  });

  // A fifth of the history budget, held between 600 and 4000: a budget of 19,200 gives 3840, and
  // 30,000 gives 4000.
  const catalog = skills.catalogSection(
    goal,
    Math.min(4000, Math.max(600, Math.floor(historyBudget * 0.2))),
  );
  // The prompt names an optional action only if this session offers it, so the model is not told
  // of one that was filtered out above.
  const instructions = systemPrompt(
    mcpManager.tools(),
    catalog,
    AGENT_ACTION_NAMES.filter(
      (name) => !OPTIONAL_AGENT_ACTIONS.includes(name) || optionalActions.includes(name),
    ),
    system,
  );
  const loaded = loadSkills(context, goal, historyBudget);
  const request = openingMessage(context, goal, policy, {
    skills: loaded,
    memory,
    knowledge,
    files,
    symbols,
  });
  return {
    context,
    gateway: runGateway(context, context.providers),
    history: new History(instructions, request),
    historyBudget,
    progress,
    resolveSandboxOnce,
    optionalActions,
  };
}

/** In a sandbox it is Linux, whatever the machine has. */
async function commandSystem(resolveSandboxOnce: SandboxResolver): Promise<NodeJS.Platform> {
  // On Linux the answer is the same with or without a container, so the sandbox need not be
  // resolved for it.
  if (process.platform === 'linux') return 'linux';
  const { info } = await resolveSandboxOnce();
  return info.mode === 'container' ? 'linux' : process.platform;
}

/** Answers the instructions of the skills that plainly fit the request. */
function loadSkills(context: StepContext, goal: string, historyBudget: number): string {
  const { skills } = context;
  if (!skills || skills.catalog.length === 0) return '';
  trace(context, 'memory', 'Skills available', 'info', { skills: skills.catalog.length });

  // A quarter of the history budget, held between 1500 and 12,000: 19,200 gives 4800, and the 6000
  // of a local provider gives 1500.
  const budget = Math.min(12_000, Math.max(1500, Math.floor(historyBudget * 0.25)));
  const { names, text } = skills.autoLoad(
    currentRequestIn(goal).slice(0, MATCHED_REQUEST_CHARS),
    budget,
  );
  if (names.length === 0) return '';
  const title = `Loaded ${names.length === 1 ? 'skill' : 'skills'} for this task`;
  logAgent(context, 'tool', title, names.join(', '));
  trace(context, 'memory', 'Skills loaded for the task', 'info', { skills: names.join(', ') });
  return text;
}

/** A goal with a history has its own part under a heading. */
export function currentRequestIn(goal: string): string {
  const lines = goal.split('\n');
  // The first matching heading counts. From "# History", "Old", "# Current Request", "Fix a.ts",
  // "# Notes" only "Fix a.ts" remains; without such a heading the whole goal is the request.
  const heading = lines.findIndex((line) => /^#\s*Current\b.*\bRequest/.test(line));
  const rest = heading === -1 ? lines : lines.slice(heading + 1);
  // Only a heading of the first level ends the request, so its own "## " parts stay in it. If none
  // follows, it runs to the end of the goal.
  const end = heading === -1 ? -1 : rest.findIndex((line) => line.startsWith('# '));
  return rest
    .slice(0, end === -1 ? undefined : end)
    .join('\n')
    .trim();
}
