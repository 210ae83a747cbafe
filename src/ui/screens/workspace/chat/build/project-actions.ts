import { InjectionToken, inject } from '@angular/core';

import type { Project } from '#shared/records/project';

import { revealInFolderLabel } from '../../../../kit/keyboard/platform';
import { ToastService } from '../../../../services/toast';

/** What the user can do with a project, on every screen in the same way. */
export interface ProjectActions {
  readonly revealLabel: string;
  /** Starts, pauses, resumes or checks, whichever the project needs. */
  build(projectId: string): Promise<BuildOutcome>;
  rebuild(projectId: string): Promise<BuildOutcome>;
  /** These answer the changed project, or null when nothing changed. */
  updateSpecsWithAi(project: Project): Promise<Project | null>;
  editDetails(project: Project): Promise<Project | null>;
  reveal(project: Project): Promise<void>;
  openBuildCapsule(project: Project): Promise<void>;
}

export interface BuildOutcome {
  readonly kind: 'started' | 'paused' | 'openSpec' | 'cancelled';
  /** The spec that the user wants to see first. */
  readonly fileName?: string | null;
}

/** Says that they are missing, until the service of the projects screens stands here. */
export const PROJECT_ACTIONS = new InjectionToken<ProjectActions>('ProjectActions', {
  factory: () => {
    const toasts = inject(ToastService);
    const tell = async () =>
      toasts.info(
        'Not Available Yet',
        'Building projects is not part of this version of Orvane yet.',
      );
    const cancelled = () => tell().then(() => ({ kind: 'cancelled' }) as const);
    const unchanged = () => tell().then(() => null);
    return {
      revealLabel: revealInFolderLabel(),
      build: cancelled,
      rebuild: cancelled,
      updateSpecsWithAi: unchanged,
      editDetails: unchanged,
      reveal: tell,
      openBuildCapsule: tell,
    };
  },
});
