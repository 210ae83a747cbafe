/*
 * Shows the list of projects and ties it to its sources of change. The template works with three
 * injected objects: one for the list, one for the actions of a row, and one for actions that are
 * not bound to a row. The list is read once on creation and again whenever a sync has applied
 * changes to projects.
 */
import { Component, DestroyRef, inject } from '@angular/core';

import { AiAvailabilityDirective } from '../../kit/ai/ai-availability';
import { CollectionComponent } from '../../kit/collection/collection-view';
import { RefreshButtonComponent } from '../../kit/collection/refresh-button';
import { CardDirective, ColumnDirective } from '../../kit/collection/templates';
import { IconComponent } from '../../kit/icon/icon';
import { formatShortcutLabel } from '../../kit/keyboard/platform';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { MomentPipe } from '../../kit/time/moment';
import { SyncRefreshService } from '../../services/sync-refresh';
import { ProjectActionsService } from './actions/project-actions';
import { BuildButtonComponent } from './list/build-button';
import { FolderPathComponent } from './list/folder-path';
import { ProjectCardComponent } from './list/project-card';
import { ProjectListView } from './list/project-list-view';
import { ProjectProgress } from './list/project-progress';
import { ProjectRowActions } from './list/project-row-actions';
import { ProjectStatusComponent } from './list/project-status';

/** The user's projects, how far each is built, and the ways to begin a new one. */
@Component({
  selector: 'qx-projects',
  imports: [
    AiAvailabilityDirective,
    BuildButtonComponent,
    CardDirective,
    CollectionComponent,
    ColumnDirective,
    FolderPathComponent,
    IconComponent,
    MomentPipe,
    PageHeaderComponent,
    ProjectCardComponent,
    ProjectStatusComponent,
    RefreshButtonComponent,
  ],
  providers: [ProjectListView, ProjectProgress, ProjectRowActions],
  templateUrl: './projects.html',
  styleUrl: './projects.css',
})
export default class ProjectsComponent {
  /**
   * This and the row actions are provided by the component itself, so each opened page gets its
   * own instances and their state ends with it. ProjectActionsService is not in that list and
   * comes from an outer injector.
   */
  protected readonly view = inject(ProjectListView);
  protected readonly actions = inject(ProjectRowActions);
  protected readonly projects = inject(ProjectActionsService);

  /**
   * Only the label for display. It must name the same keys as the binding in the constructor,
   * since nothing links the two.
   */
  protected readonly newKeys = formatShortcutLabel('mod+N');

  constructor() {
    useScreenKeys({ 'mod+n': () => void this.projects.createBlank() });
    const refresh = () => void this.view.refresh();
    // The DestroyRef ties the subscription to this page, so a later sync does not refresh a view
    // that is gone. The call after it does the first load, which no sync would trigger.
    inject(SyncRefreshService).whenApplied(['projects'], refresh, inject(DestroyRef));
    refresh();
  }
}
