import type { CommandEvidence } from '#shared/agent/run-hooks';

/** What a session, or several in a row, came to. */
export interface AgenticCodingResult {
  /** What the agent says it has done. */
  readonly summary: string;
  /** How many changes it made in the workspace. */
  readonly edits: number;
  /** How many turns of the model it took. */
  readonly iterations: number;
  readonly successfulCommands: number;
  readonly failedCommands: number;
  /** Every command in order. */
  readonly commands: readonly CommandEvidence[];
}
