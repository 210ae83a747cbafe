import type { ApprovalMode } from '#shared/agent/policy';
import type { CheckpointResolution } from '#shared/projects/checkpoint-direction';

// Which projects are being built. Nothing of this outlives the process.

/** Projects whose build is about to start: an agent is chosen, the folder is locked. */
export const launchingBuilds = new Set<string>();

/** Projects that are being built, each with what ends its build. */
export const runningBuilds = new Map<string, AbortController>();

/** Projects whose build was asked to pause. */
export const cancellations = new Set<string>();

/** How the last build of a spec failed, by its id, until it succeeds. */
export const lastSpecFailures = new Map<string, string>();

/** Whether a project is being built or about to be. */
export const isRunning = (projectId: string): boolean =>
  launchingBuilds.has(projectId) || runningBuilds.has(projectId);

export const activeBuildCount = (): number =>
  new Set([...launchingBuilds, ...runningBuilds.keys()]).size;

/** What holds for one build only, and is never stored with the project. */
export interface ProjectRunOptions {
  readonly providerId?: string | undefined;
  readonly model?: string | undefined;
  readonly checkpointResolution?: CheckpointResolution | undefined;
  /** The user lets this build run on an agent that was never measured, or did not pass. */
  readonly allowUnverifiedAgent?: boolean | undefined;
  readonly approvalMode?: ApprovalMode | undefined;
}

/** In one session of an agent. */
export const MAX_TURNS_PER_SPEC = 40;
/** In one round of an attempt. */
export const MAX_SESSIONS_PER_SPEC = 8;
export const SPEC_ATTEMPT_TURN_BUDGET = 160;
export const SPEC_ATTEMPT_TIME_BUDGET_MS = 30 * 60_000;
/** An automatic retry has this part of both budgets. */
export const RETRY_BUDGET_SCALE = 0.5;
/** How often in one build the same failing spec is put to the user. */
export const MAX_SPEC_DECISIONS = 2;
/** How often in one build a spec waits for another that is tried again. */
export const MAX_DEFERRALS = 2;
