import type { AgentAction } from '#shared/agent/actions';
import type { AgentPermissionPolicy } from '#shared/agent/permissions';
import type { SandboxResolution } from '#shared/toolchains/sandbox';
import type { StepContext } from '#shared/workflow/step-context';

import type { SeenFiles } from './tools/files/seen-files';

/** What the agent learns from an action, and what the action did. */
export interface ToolOutcome {
  /** The text that the model reads next. */
  readonly observation: string;
  /** How many files or folders the action changed. */
  readonly edits: number;
  /** Commands only, in the foreground or not. */
  readonly commandExitCode?: number;
  readonly obstacle?: WriteObstacle | undefined;
}

/**
 * What a file was not changed for: the agent has seen all of it, but its passage is not there; or the
 * agent has to read the rest first.
 */
export type WriteObstacle = 'unmatched' | 'unread';

/** Everything that a tool may use. */
export interface ToolRun {
  readonly context: StepContext;
  /** The folder that the agent works in. */
  readonly root: string;
  readonly action: AgentAction;
  readonly policy: AgentPermissionPolicy;
  /** Decides once in a session where commands run. */
  readonly resolveSandboxOnce: () => Promise<SandboxResolution>;
  /** What the session has read so far. */
  readonly seenFiles: SeenFiles;
}

/**
 * Carries out one action that the guard has let through. It answers what the model can mend itself
 * as an observation, and throws the rest.
 */
export type AgentTool = (run: ToolRun) => ToolOutcome | Promise<ToolOutcome>;
