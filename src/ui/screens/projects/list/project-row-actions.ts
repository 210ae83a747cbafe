/*
 * Carries out the commands of the project list, from the menu, the build button and the selection.
 * The work itself lies with ProjectActionsService; this class adds what the list needs around it:
 * which projects are busy, whether a deletion is running, and a refresh of the state afterwards.
 * It has to share its ProjectProgress and ProjectListView with the components of the page, or they
 * would show other states and selections.
 */
import { Injectable, inject, signal } from '@angular/core';

import type { Project } from '#shared/records/project';

import type { RecordAction, RecordActions } from '../../../kit/collection/record-actions';
import { ToastService } from '../../../services/toast';
import { ProjectActionsService } from '../actions/project-actions';
import { ProjectListView } from './project-list-view';
import { ProjectProgress } from './project-progress';

/** What the user can do with the projects of the list. */
@Injectable()
export class ProjectRowActions implements RecordActions<Project> {
  private readonly projects = inject(ProjectActionsService);
  private readonly view = inject(ProjectListView);
  private readonly progress = inject(ProjectProgress);
  private readonly toasts = inject(ToastService);

  readonly deleting = signal(false);
  /** The projects whose builds are being started or paused. Others do not wait for them. */
  readonly busy = signal<ReadonlySet<string>>(new Set());

  menuItems(project: Project): readonly RecordAction[] {
    // Read when the menu is asked for. While a project is building, its specs, its details and its
    // deletion are locked; a project without a known state has them enabled.
    const disabled = this.progress.of(project.id)?.status === 'building';
    return [
      {
        id: 'open',
        label: 'Open in IDE',
        icon: 'code',
        keys: 'Enter',
        run: () => this.open(project),
      },
      {
        id: 'specs-ai',
        label: 'Update specs with AI',
        icon: 'sparkles',
        disabled,
        startsGroup: true,
        run: () => this.updateSpecs(project),
      },
      {
        id: 'edit',
        label: 'Edit details',
        icon: 'pencil',
        disabled,
        run: () => this.projects.editDetails(project),
      },
      {
        id: 'reveal',
        label: this.projects.revealLabel,
        icon: 'folder-open',
        startsGroup: true,
        run: () => this.projects.reveal(project),
      },
      {
        id: 'capsule',
        label: 'Export build capsule',
        icon: 'download',
        run: () =>
          this.toasts.orTell('Build capsule not opened', () =>
            this.projects.openBuildCapsule(project),
          ),
      },
      {
        id: 'delete',
        label: 'Delete…',
        icon: 'trash',
        danger: true,
        keys: 'Delete',
        disabled,
        startsGroup: true,
        run: () => this.projects.remove([project]),
      },
    ];
  }

  /**
   * Fetches the code of the workspace page ahead of time. The module is kept once loaded, so a
   * later import need not fetch it again.
   */
  preload(): void {
    void import('../../tasks/workspace/task-workspace-page');
  }

  async open(project: Project): Promise<void> {
    await this.projects.openIde(project);
  }

  /** Starts, pauses, resumes or checks, whichever the project needs. */
  async build(project: Project): Promise<void> {
    // The button can still be clicked while busy, so a second click on the same project ends here.
    if (this.busy().has(project.id)) return;
    // A new Set each time, because a signal compares by reference and would not report a change
    // made in place.
    this.busy.update((ids) => new Set(ids).add(project.id));
    await this.toasts.orTell('Build not started', async () => {
      const outcome = await this.projects.build(project.id);
      this.progress.refreshSoon(project.id);
      // Any other outcome is finished here. 'openSpec' leads into the IDE, at the named file if
      // there is one.
      if (outcome.kind !== 'openSpec') return;
      const { fileName } = outcome;
      await this.projects.openIde(project, fileName ? { file: fileName } : {});
    });
    // Filters the set as it is now, so projects that became busy in the meantime stay in it.
    this.busy.update((ids) => new Set([...ids].filter((id) => id !== project.id)));
  }

  async removeSelected(): Promise<void> {
    // Keeps a second press from asking again while the first removal is still running.
    if (this.deleting()) return;
    this.deleting.set(true);
    await this.projects.remove(this.view.selected());
    this.deleting.set(false);
  }

  private async updateSpecs(project: Project): Promise<void> {
    // Refreshes only when the service reports a truthy result.
    if (await this.projects.updateSpecsWithAi(project)) this.progress.refreshSoon(project.id);
  }
}
