import type { AgentActionName } from '#shared/agent/actions';
import { messageOf } from '#shared/errors';

import type { AgenticCodingResult } from './result';

/** A command whose failure the agent has not mended yet. */
export interface FailedCommand {
  readonly exitCode: number;
  readonly command: string;
}

/** The model's answers are no actions. */
export class AgentActionFormatError extends Error {
  override readonly name = 'AgentActionFormatError';
  readonly code = 'MODEL_ACTION_FORMAT';

  constructor(readonly attempts: number) {
    super(
      `The model produced ${attempts} consecutive replies that weren't valid JSON tool actions — it likely isn't reliably capable of this task's tool-calling protocol. Try a more capable model, or simplify this spec.`,
    );
  }
}

/** The session has used all its turns. */
export class AgentStepLimitError extends Error {
  override readonly name = 'AgentStepLimitError';
  readonly code = 'AGENT_STEP_LIMIT';
  readonly maxIterations: number;
  readonly persistedEdits: number;

  constructor(
    readonly partialResult: AgenticCodingResult,
    readonly turnsSinceLastEdit: number,
    readonly pendingFailedCommand?: FailedCommand,
  ) {
    const { iterations, edits } = partialResult;
    super(
      `Agent reached the ${iterations}-step safety limit without finishing. ${
        edits > 0
          ? `The workspace keeps ${edits} persisted file change(s), so the work so far is safe.`
          : 'No implementation files were changed — simplify the request or choose a more capable model.'
      }`,
    );
    this.maxIterations = iterations;
    this.persistedEdits = edits;
  }
}

/** The agent says that it is ready, but its last check failed. */
export class AgentVerificationError extends Error {
  override readonly name = 'AgentVerificationError';
  readonly code = 'AGENT_VERIFICATION_FAILED';
  readonly exitCode: number;
  readonly command: string;

  constructor(
    { exitCode, command }: FailedCommand,
    /** What the agent says it has done. */
    readonly summary = '',
    /** It has said so again and again, and would do the same another time. */
    readonly isFinal = false,
  ) {
    super(
      `The agent cannot finish because its most recent command exited with code ${exitCode}: ${command}`,
    );
    this.exitCode = exitCode;
    this.command = command;
  }
}

/** A change was made that nobody could note down. */
export class AgentCheckpointPersistenceError extends Error {
  override readonly name = 'AgentCheckpointPersistenceError';
  readonly code = 'AGENT_CHECKPOINT_PERSISTENCE';

  constructor(cause: unknown) {
    super(
      `The workspace changed, but Orvane could not persist its durable checkpoint: ${messageOf(cause)}`,
      { cause },
    );
  }
}

const STALLS = {
  repeated_action: (action, attempts) => `repeated the same ${action} action ${attempts} times`,
  policy_blocked: (action, attempts) =>
    `repeated the same policy-blocked ${action} action ${attempts} times`,
  redundant_exploration: (_action, attempts) =>
    `continued ${attempts} low-information exploration actions after a constrained recovery`,
  token_no_progress: (_action, attempts) =>
    `consumed about ${attempts} tokens without making task-relevant progress after a constrained recovery`,
  no_write_progress: (_action, attempts) =>
    `used ${attempts} actions without making task-relevant workspace progress after a constrained recovery`,
} satisfies Record<string, (action: AgentActionName, attempts: number) => string>;

export type StallReason = keyof typeof STALLS;

/** The agent goes round in circles. */
export class AgentStalledError extends Error {
  override readonly name = 'AgentStalledError';
  readonly code = 'MODEL_ACTION_STALLED';
  /** What it did, to go on after "it". */
  readonly explanation: string;
  /** The user was asked how to go on, and chose to end the session. */
  isEndedByUser = false;

  constructor(
    readonly reason: StallReason,
    readonly attempts: number,
    readonly action: AgentActionName,
  ) {
    const explanation = STALLS[reason](action, attempts);
    super(
      `Orvane stopped this agent session to prevent further wasted time and tokens: it ${explanation}. Any valid workspace changes were preserved; retry resumes from the current workspace with its checkpointed findings.`,
    );
    this.explanation = explanation;
  }
}
