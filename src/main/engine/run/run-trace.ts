/*
 * Writes the trace of a run through agentRunObservatoryService and sorts failures into categories.
 * The constructor starts the trace and keeps its id; later writes pass through #record, which
 * needs that id, and #attempt, which turns a throw into a debug line. So a trace that could not be
 * started stays silent for the rest of the run, and the caller notices nothing.
 */
import type { AgentFailureCategory, AgentRun } from '#shared/records/agent-run';
import type { Task } from '#shared/records/task';
import type { AgentTraceNote } from '#shared/agent/run-hooks';

import { createLogger } from '../../core/logger';
import { agentRunObservatoryService } from '../../observability/agent-run-observatory-service';

const log = createLogger('engine');

/**
 * The trace of a run. It may be gone while the run still goes on, since old traces make room for new
 * ones, and no run fails for that.
 */
export class RunTrace {
  readonly #taskId: string;
  readonly #runId: string | undefined;

  constructor({ id, projectId, providerId, model, workflowId, source }: Task) {
    // Set before #attempt runs, whose log line reads it when startRun throws.
    this.#taskId = id;
    this.#runId = this.#attempt(() =>
      agentRunObservatoryService.startRun({
        scopeType: 'task',
        scopeId: id,
        projectId,
        provider: providerId,
        model,
        metadata: { workflowId, source: source ?? 'user' },
      }),
    );
  }

  setAgent(provider: string | null, model: string | null): void {
    this.#record((runId) =>
      agentRunObservatoryService.updateRunContext(runId, { provider, model }),
    );
  }

  event(note: AgentTraceNote): void {
    this.#record((runId) => agentRunObservatoryService.event({ ...note, runId }));
  }

  /** Only the first end counts. */
  finish(
    status: Exclude<AgentRun['status'], 'running'>,
    failure?: { readonly category: AgentFailureCategory; readonly message: string },
  ): void {
    this.#record((runId) => agentRunObservatoryService.finishRun(runId, status, failure));
  }

  #record(write: (runId: string) => void): void {
    const runId = this.#runId;
    if (runId !== undefined) this.#attempt(() => write(runId));
  }

  #attempt<Result>(write: () => Result): Result | undefined {
    try {
      return write();
    } catch (error) {
      log.debug('The trace of a run could not be written', { taskId: this.#taskId, error });
      return undefined;
    }
  }
}

/** The first pattern that the failure's words match tells its category. */
const CATEGORIES: readonly (readonly [pattern: RegExp, category: AgentFailureCategory])[] = [
  [/time.?out|timed out|deadline|aborterror/i, 'timeout'],
  [/(?:step|iteration).?limit/i, 'step_limit'],
  [/verification|build failed|test failed|acceptance/i, 'verification_failure'],
  [/policy|denied|rejected|approval|protected|guard/i, 'policy_denial'],
  [/model|provider|completion|invalid json|tool action/i, 'model_failure'],
];

export function classifyWorkflowFailure(
  error: unknown,
  end: 'CANCELLED' | 'BLOCKED' | 'FAILED',
): AgentFailureCategory {
  if (end === 'CANCELLED') return 'cancelled';
  // Object() turns null and undefined into an empty object, so that taking it apart cannot throw.
  // A thrown string has no message here and ends as 'tool_failure', unless the run was blocked.
  const { name = '', code = '', message = '' } = Object(error);
  const words = `${name} ${code} ${message}`;
  // The order of the patterns decides: "provider timed out" is a 'timeout', though 'model_failure'
  // would match as well. A blocked run whose words match none of the first three patterns stops at
  // 'policy_denial', whatever its message says.
  const found = CATEGORIES.find(
    ([pattern, category]) =>
      pattern.test(words) || (category === 'policy_denial' && end === 'BLOCKED'),
  );
  return found?.[1] ?? 'tool_failure';
}
