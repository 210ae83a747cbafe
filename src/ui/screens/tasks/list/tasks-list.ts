/*
 * Ties the task screen together: it provides the list view, row actions, folders and creation
 * state that the parts below it share. On creation it takes filters from the address, registers
 * the shortcut for a new task and starts the first refresh. After that the parts talk through the
 * shared view and signals, and the head buttons reach in through the public members. Opening a
 * folder as a workspace is handled here as well, since it ends by leaving this screen.
 */
import { Component, booleanAttribute, inject, input, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router, RouterLink } from '@angular/router';

import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { CollectionComponent } from '../../../kit/collection/collection-view';
import { ColumnDirective } from '../../../kit/collection/templates';
import { IconComponent } from '../../../kit/icon/icon';
import { useScreenKeys } from '../../../kit/keyboard/screen-keys';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { MomentPipe } from '../../../kit/time/moment';
import { ProviderStore } from '../../../services/provider-store';
import { TaskStore } from '../../../services/task-store';
import { ToastService } from '../../../services/toast';
import { TaskCreation } from '../create/task-creation';
import { TaskCreationFormComponent } from '../create/task-creation-form';
import { RecentFolders } from '../folders/recent-folders';
import { SavedViewsComponent } from '../saved-views/saved-views';
import { RowActions } from './row-actions';
import { knownStatus, knownType } from './task-filters';
import { TaskListActionsComponent } from './task-list-actions';
import { TaskListView } from './task-list-view';
import { TaskNameComponent } from './task-name';
import { ROW_TYPES, type TaskRow } from './task-row';

/** The tasks and schedules, and the form that makes them. */
@Component({
  selector: 'qx-tasks',
  imports: [
    CollectionComponent,
    ColumnDirective,
    MomentPipe,
    IconComponent,
    PageHeaderComponent,
    RouterLink,
    SavedViewsComponent,
    StatusBadgeComponent,
    TaskCreationFormComponent,
    TaskListActionsComponent,
    TaskNameComponent,
  ],
  providers: [RecentFolders, RowActions, TaskCreation, TaskListView],
  templateUrl: './tasks-list.html',
  styleUrl: './tasks-list.css',
})
export class TasksListComponent {
  readonly view = inject(TaskListView);
  protected readonly actions = inject(RowActions);
  protected readonly folders = inject(RecentFolders);
  private readonly tasks = inject(TaskStore);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  /**
   * Undefined while the form is not rendered, so callers need the optional call.
   */
  private readonly form = viewChild(TaskCreationFormComponent);
  protected readonly records =
    viewChild.required<CollectionComponent<TaskRow>>(CollectionComponent);

  /** The page around it has a header already. */
  readonly embedded = input(false, { transform: booleanAttribute });

  readonly openingIde = signal(false);
  /**
   * The signal of TaskCreation itself and no copy, so a change made by the shortcut or the head
   * button is seen by whatever else injects TaskCreation.
   */
  readonly showCreate = inject(TaskCreation).showCreate;

  constructor() {
    inject(ActivatedRoute)
      .queryParamMap.pipe(takeUntilDestroyed())
      .subscribe((query) => {
        // A missing or unknown value gives undefined and leaves that filter alone. With
        // status=FAILED and type=strange, only the status is set.
        const status = knownStatus(query.get('status'));
        const type = knownType(query.get('type'));
        if (status || type) {
          this.view.setFilters({ ...(status && { status }), ...(type && { type }) });
        }
      });
    // Opens and never toggles, so pressing the keys again keeps the form and what was typed there.
    useScreenKeys({
      'mod+n': () => {
        this.showCreate.set(true);
        // It takes the focus itself when it opens, not when it is open already.
        this.form()?.focus();
      },
    });
    const agents = inject(ProviderStore);
    // The list does not need the providers, so a failed load is swallowed here and does not become
    // an unhandled rejection.
    if (!agents.loaded()) agents.load().catch(() => undefined);
    void this.view.refresh();
  }

  /** Lets the user choose a folder, and opens it as a workspace. */
  async openStandaloneIde(): Promise<void> {
    // The head buttons read openingIde to show "Opening..." and to ignore further clicks.
    await this.toasts.once(this.openingIde, 'Workspace Not Opened', async () => {
      const path = await this.tasks.selectFolder();
      // No folder was chosen, which is no error: the user stays on the list.
      if (!path) return;
      const { id } = await this.tasks.openFolderInCode(path);
      await this.router.navigate(['/tasks', id, 'workspace']);
      // The workspace is open by now, so a failure to reload the recent folders must not be
      // reported as a failure to open it.
      await this.folders.load().catch(() => undefined);
    });
  }

  /**
   * Undefined for a type that ROW_TYPES does not list.
   */
  protected typeLabel({ type }: TaskRow): string | undefined {
    return ROW_TYPES.find(({ value }) => value === type)?.label;
  }
}
