import type { AgentActionName } from '#shared/agent/actions';
import { startOf } from '#shared/text/start-of';
import { isRecord, type JsonRecord, plainText } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { createLogger } from '../../core/logger';
import { vibeMemoryService } from '../../tasks/vibe-memory-service';

const log = createLogger('agent');

const STATE_KEY = '_agentExecutionState';
const RUN_KEY = '_orvane';
const MAX_MEMORY_CHARS = 10_000;
const FINGERPRINT_CHARS = 500;
const MAX_TARGETS = 12;

/** What a session has found so far. It stays in the run's results, for the next session or run. */
export interface AgentExecutionState {
  readonly phase: 'exploration' | 'implementation' | 'recovery';
  readonly targets: readonly string[];
  readonly persistedChanges: number;
  readonly lastAction: AgentActionName;
}

export function keepExecutionState({ bag }: StepContext, state: AgentExecutionState): void {
  bag.results[STATE_KEY] = { ...state, updatedAt: new Date().toISOString() };
}

function earlierState({ bag }: StepContext): JsonRecord | undefined {
  const state = bag.results[STATE_KEY];
  return isRecord(state) ? state : undefined;
}

/** The files that an earlier session worked on. */
export function earlierTargets(context: StepContext): readonly string[] {
  const targets = earlierState(context)?.targets;
  return Array.isArray(targets) ? targets.filter((target) => typeof target === 'string') : [];
}

/** Tells the next session, and whoever reads the run's parameters, that it goes on from another. */
export function markContinuation(
  { bag }: StepContext,
  continuationSession: number,
  maxContinuationSessions: number,
): void {
  bag.input.params[RUN_KEY] = {
    continuation: true,
    continuationSession,
    maxContinuationSessions,
  };
}

/** What was done in the workspace before, and how much that counts. */
export function workflowMemorySection(context: StepContext, currentGoal: string): string {
  const run = context.bag.input.params[RUN_KEY];
  const isContinuation = isRecord(run) && run.continuation === true;
  return [
    '# Workspace Memory',
    projectMemory(context, currentGoal),
    '',
    '# Continuation Rules',
    isContinuation
      ? '- This is a continuation run in an existing workspace.'
      : '- This may be a fresh or repeated workflow run.',
    '- Treat Workspace Memory as historical context: what was already built, changed, verified, or failed.',
    '- The Current Request above is the active objective and overrides older requests when they conflict.',
    '- Do not undo previous useful work unless the Current Request asks for it.',
    '- Prefer incremental edits that preserve project structure, style, and existing generated files.',
    `- Current request fingerprint: ${startOf(currentGoal, FINGERPRINT_CHARS)}`,
    '',
    ...earlierFindings(context),
  ].join('\n');
}

function projectMemory({ task }: StepContext, goal: string): string {
  try {
    const memory = vibeMemoryService.formatForPrompt(task, MAX_MEMORY_CHARS);
    // The goal of a chat may hold more of it.
    return goal.includes(memory) ? 'See above.' : memory;
  } catch (error) {
    log.warn('An agent works without the memory of its project', { taskId: task.id, error });
    return 'No durable workspace memory yet.';
  }
}

function earlierFindings(context: StepContext): string[] {
  const state = earlierState(context);
  if (!state) return [];
  const { phase, persistedChanges, lastAction } = state;
  const targets = earlierTargets(context);
  return [
    '# Prior agent execution checkpoint',
    `- Phase: ${plainText(phase) || 'unknown'}`,
    `- Known target files: ${targets.slice(0, MAX_TARGETS).join(', ') || 'none'}`,
    `- Persisted changes recorded: ${Number(persistedChanges) || 0}`,
    `- Last action: ${plainText(lastAction) || 'unknown'}`,
    '- Reuse these findings and inspect the current workspace before repeating discovery or mutations.',
    '',
  ];
}
