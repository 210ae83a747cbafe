import { Dialog } from '@angular/cdk/dialog';
import { Service, inject } from '@angular/core';

import type { InputOf } from '#shared/commands/commands';
import type { ProjectState } from '#shared/projects/project-state';
import type { Project, ProjectVerification } from '#shared/records/project';

import { openDialog } from '../../../kit/dialog/open-dialog';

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
  readonly divergedSpecs: readonly { readonly title: string; readonly reason: string }[];
}

/** How the next build shall run. */
export type ProjectBuildChoice = Required<Pick<InputOf<'project:build'>, 'checkpointResolution'>> &
  Pick<InputOf<'project:build'>, 'providerId' | 'model' | 'allowUnverifiedAgent' | 'approvalMode'>;

/** What the user wants once they know why a project is not ready. */
export type ReadinessDecision =
  { readonly kind: 'build' } | { readonly kind: 'openSpec'; readonly specId: string };

/** The project whose readiness is looked at. */
export interface ReadinessDialogData {
  readonly projectId: string;
  readonly projectName: string;
}

export interface ProjectDeleteDialogData {
  readonly names: readonly string[];
  /** Of a single project. */
  readonly folder?: string;
}

export interface BuildCapsuleDialogData {
  readonly projectId: string;
  readonly projectName: string;
}

/** What project actions ask the user. Each resolves with nothing when the user leaves the dialog. */
@Service()
export class ProjectDialogs {
  private readonly dialog = inject(Dialog);

  /** Of a new project, when there is none yet. */
  async details(project: Project | null): Promise<ProjectDetails | undefined> {
    const { ProjectDetailsDialogComponent } = await import('./details/project-details-dialog');
    return openDialog(this.dialog, ProjectDetailsDialogComponent, {
      data: project,
      ariaLabel: project ? 'Edit Project' : 'New Project',
      autoFocus: '#project-name',
    });
  }

  async build(data: ProjectBuildDialogData): Promise<ProjectBuildChoice | undefined> {
    const { ProjectBuildDialogComponent } = await import('./build/project-build-dialog');
    return openDialog(this.dialog, ProjectBuildDialogComponent, {
      data,
      ariaLabel: `Build ${data.project.name}`,
    });
  }

  async readiness(data: ReadinessDialogData): Promise<ReadinessDecision | undefined> {
    const { ProjectReadinessDialogComponent } =
      await import('./readiness/project-readiness-dialog');
    return openDialog(this.dialog, ProjectReadinessDialogComponent, {
      data,
      ariaLabel: `Before building ${data.projectName}`,
    });
  }

  async remove(
    data: ProjectDeleteDialogData,
  ): Promise<{ readonly trashFolder: boolean } | undefined> {
    const { ProjectDeleteDialogComponent } = await import('./remove/project-delete-dialog');
    return openDialog(this.dialog, ProjectDeleteDialogComponent, {
      data,
      autoFocus: '[cdkFocusInitial]',
    });
  }

  async capsule(data: BuildCapsuleDialogData): Promise<void> {
    const { BuildCapsuleDialogComponent } = await import('./capsule/build-capsule-dialog');
    await openDialog(this.dialog, BuildCapsuleDialogComponent, {
      data,
      ariaLabel: 'Build capsule and SBOM',
    });
  }
}
