import { Service } from '@angular/core';

import type { InputOf } from '#shared/commands/commands';
import type { ProjectState } from '#shared/projects/project-state';
import type { Project, ProjectSpec, ProjectVerification } from '#shared/records/project';

/** A new project, or what the user changed of one. */
export interface ProjectDetails {
  readonly name: string;
  readonly description: string;
  readonly workspaceRoot: string;
  readonly aiRules: readonly string[];
  /** None leaves the choice to each build. */
  readonly agentProviderId: string | null;
  readonly agentModel: string | null;
  /** The folder has files already, and they become part of the project. */
  readonly adoptExisting: boolean;
}

export interface ProjectBuildDialogData {
  readonly project: Project;
  /** "checks" runs the final checks alone, as every spec is built. */
  readonly mode: 'run' | 'checks' | 'retry' | 'resume';
  /** Only with "checks". */
  readonly failingChecks: ProjectVerification['checks'];
  readonly specCount: number;
  /** To be built now. */
  readonly pendingCount: ProjectState['pending'];
  readonly failedCount: ProjectState['failed'];
  readonly completedCount: ProjectState['built'];
  /** Built before, and changed since. */
  readonly staleCount: ProjectState['changed'];
  /** Paused with what was saved of their builds. */
  readonly resumableCount: number;
  /** Of those, the ones whose files no longer fit what was saved. */
  readonly divergedCount: number;
  readonly divergedSpecs: readonly string[];
}

/** How the next build shall run. */
export type ProjectBuildChoice = Required<Pick<InputOf<'project:build'>, 'checkpointResolution'>> &
  Pick<InputOf<'project:build'>, 'providerId' | 'model' | 'allowUnverifiedAgent' | 'approvalMode'>;

/** What the user wants once they know why a project is not ready. */
export type ReadinessDecision =
  { readonly kind: 'build' } | { readonly kind: 'openSpec'; readonly specId: string };

/** What project actions ask the user. Each resolves with nothing when the user leaves the dialog. */
@Service()
export class ProjectDialogs {
  /** Of a new project, when there is none yet. */
  details(_project: Project | null): Promise<ProjectDetails | undefined> {
    return comesLater();
  }

  build(_data: ProjectBuildDialogData): Promise<ProjectBuildChoice | undefined> {
    return comesLater();
  }

  readiness(_data: {
    readonly projectId: string;
    readonly projectName: string;
  }): Promise<ReadinessDecision | undefined> {
    return comesLater();
  }

  /** The folder is given for a single project. */
  remove(_data: {
    readonly names: readonly string[];
    readonly folder?: string;
  }): Promise<{ readonly trashFolder: boolean } | undefined> {
    return comesLater();
  }

  capsule(_data: {
    readonly projectId: string;
    readonly projectName: string;
    readonly specs: readonly ProjectSpec[];
  }): Promise<void> {
    return comesLater();
  }
}

// AWAITED: the dialogs, each loaded when it is opened.
async function comesLater(): Promise<never> {
  throw new Error('This dialog is not part of this version of Orvane yet.');
}
