import type { AgentPermissionPolicy } from '#shared/agent/permissions';
import type { WorkspaceOutputState } from '#shared/worker-calls/scan';
import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { captureWorkspaceOutputState, workspaceOutputChanges } from '../../workspaces/output-state';
import { runAgenticCoding } from './agentic-coder';
import { AgentStepLimitError, type FailedCommand } from './errors';
import type { AgenticCodingOptions } from './progress-policy';
import type { AgenticCodingResult } from './result';
import { markContinuation } from './workspace-memory';

export interface AgenticContinuationOptions extends AgenticCodingOptions {
  readonly ctx: StepContext;
  readonly goal: string;
  readonly policy: AgentPermissionPolicy;
  /** Where lasting changes count. */
  readonly workspaceRoot: string;
  readonly maxTurnsPerSession: number;
  readonly maxSessions: number;
  isCancelled(): boolean;
  /** The failure when the last session ends at its limit, in place of its own. */
  onSessionLimit?(end: {
    readonly sessions: number;
    /** How many files all sessions together have changed. */
    readonly durableChanges: number;
  }): Error | undefined;
  /** Hears of each further session before it begins. */
  onContinue?(next: {
    readonly session: number;
    readonly maxSessions: number;
    /** How many files the session before has changed. */
    readonly durableChanges: number;
  }): void;
}

export interface AgenticContinuationResult {
  /** Of all sessions together. */
  readonly result: AgenticCodingResult;
  readonly sessions: number;
  /** The workspace before the first session. */
  readonly before: WorkspaceOutputState;
}

const NOTHING_YET: AgenticCodingResult = {
  summary: '',
  edits: 0,
  iterations: 0,
  successfulCommands: 0,
  failedCommands: 0,
  commands: [],
};

/**
 * Lets an agent work in one session after the other, for as long as each ends at its limit while it
 * still gets on. It fails with whatever else ends a session.
 */
export async function runAgenticCodingWithContinuation(
  options: AgenticContinuationOptions,
): Promise<AgenticContinuationResult> {
  const { ctx, goal, policy, workspaceRoot, maxTurnsPerSession, maxSessions } = options;
  const { intent, requireImplementationOutput } = options;
  const before = await captureWorkspaceOutputState(workspaceRoot);
  let baseline = before;
  let total = NOTHING_YET;
  let pending: FailedCommand | undefined;

  for (let session = 1; ; session++) {
    try {
      const result = await runAgenticCoding(ctx, goal, maxTurnsPerSession, policy, {
        intent,
        requireImplementationOutput,
        hasPriorImplementationOutput: session > 1,
        initialPendingFailedCommand: pending,
      });
      return { result: merge(total, result), sessions: session, before };
    } catch (error) {
      if (!(error instanceof AgentStepLimitError) || !hasRecentProgress(error)) throw error;
      total = merge(total, error.partialResult);
      pending = error.pendingFailedCommand;

      const now = await captureWorkspaceOutputState(workspaceRoot);
      if (session >= maxSessions) {
        const durableChanges = workspaceOutputChanges(before, now).length;
        throw options.onSessionLimit?.({ sessions: session, durableChanges }) ?? error;
      }
      const durableChanges = workspaceOutputChanges(baseline, now).length;
      if (durableChanges === 0) throw error;
      if (options.isCancelled()) throw new WorkflowCancelledError();
      baseline = now;
      markContinuation(ctx, session + 1, maxSessions);
      options.onContinue?.({ session: session + 1, maxSessions, durableChanges });
    }
  }
}

/** Whether the last change is not long ago, for a session of this length. */
const hasRecentProgress = ({
  persistedEdits,
  turnsSinceLastEdit,
  maxIterations,
}: AgentStepLimitError): boolean =>
  persistedEdits > 0 && turnsSinceLastEdit <= Math.max(6, Math.ceil(maxIterations / 4));

const merge = (total: AgenticCodingResult, more: AgenticCodingResult): AgenticCodingResult => ({
  summary: more.summary || total.summary,
  edits: total.edits + more.edits,
  iterations: total.iterations + more.iterations,
  successfulCommands: total.successfulCommands + more.successfulCommands,
  failedCommands: total.failedCommands + more.failedCommands,
  commands: [...total.commands, ...more.commands],
});
