import type {
  Project,
  ProjectSpec,
  ProjectStatusReason,
  ProjectVerification,
} from '#shared/records/project';

/** Where the build of a project stands, as the main process sums it up. */
export interface ProjectState {
  readonly status:
    | 'waiting'
    | 'verifying'
    | 'building'
    | 'no_specs'
    | 'paused'
    | 'needs_attention'
    | 'completed'
    | 'unverified'
    | 'changed'
    | 'ready'
    | 'in_progress';
  readonly label: string;
  readonly detail: string | null;
  readonly reason: ProjectStatusReason | null;
  /** What the build button does; null when there is nothing to do. */
  readonly action: 'pause' | 'resume' | 'retry' | 'verify' | 'start' | 'rebuild_changed' | null;
  readonly actionLabel: string | null;
  readonly total: number;
  readonly built: number;
  readonly failed: number;
  readonly changed: number;
  readonly verification: ProjectVerification | null;
  readonly specs: readonly ProjectSpec[];
  /** The project's folder is not there. */
  readonly folderMissing: boolean;
}

/** What the user has to decide before a paused spec goes on. */
export interface CheckpointDirection {
  readonly cause: 'corrupt' | 'workspace_conflict' | 'agent_changed';
  readonly conflictingPaths: readonly string[];
  readonly missingPaths: readonly string[];
  /** Changed by the user, and none of the agent's business. */
  readonly safeUserPaths: readonly string[];
  readonly changedIdentity: readonly string[];
  /** Conflicting files whose saved contents are still there, and those whose are not. */
  readonly restorablePaths: readonly string[];
  readonly unrestorablePaths: readonly string[];
}

/** A build has the files for itself. */
export const isActive = (state: ProjectState | null): boolean =>
  state !== null && ['building', 'verifying', 'waiting'].includes(state.status);

/** The commands of projects have no contracts yet: these tell what their answers are. */
export const isProjectState = (answer: unknown): answer is ProjectState =>
  Array.isArray(Object(answer).specs);
export const isProject = (answer: unknown): answer is Project =>
  typeof Object(answer).workspaceRoot === 'string';
export const isDirection = (answer: unknown): answer is CheckpointDirection =>
  Array.isArray(Object(answer).conflictingPaths);

/** Whether a spec is paused because what was saved of its build no longer fits the files. */
export const isCheckpointDivergence = (message: string | null): boolean =>
  message?.startsWith('The saved continuation') ?? false;
