import {
  Component,
  DestroyRef,
  Injector,
  afterNextRender,
  booleanAttribute,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';

import { useScreenKeys } from '../../../kit/keyboard/screen-keys';
import { CollectionStateComponent } from '../../../kit/page/collection-state';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { PageStateComponent } from '../../../kit/page/page-state';
import { SkeletonComponent } from '../../../kit/page/skeleton';
import { failureText } from '../../../services/failure-text';
import { ProviderStore } from '../../../services/provider-store';
import { TaskStore } from '../../../services/task-store';
import { ToastService } from '../../../services/toast';
import { TaskCreation } from '../create/task-creation';
import { TaskCreationFormComponent } from '../create/task-creation-form';
import { RecentFolders } from '../folders/recent-folders';
import { SavedViewsComponent } from '../saved-views/saved-views';
import { RowActions } from './row-actions';
import { TaskFilterBarComponent } from './task-filter-bar';
import { STATUS_OPTIONS, TYPE_OPTIONS } from './task-filters';
import { TaskListActionsComponent } from './task-list-actions';
import { TaskListView } from './task-list-view';
import { TaskTableComponent } from './task-table';

/** The tasks and schedules, and the form that makes them. */
@Component({
  selector: 'qx-tasks',
  imports: [
    CollectionStateComponent,
    PageHeaderComponent,
    PageStateComponent,
    SavedViewsComponent,
    SkeletonComponent,
    TaskCreationFormComponent,
    TaskFilterBarComponent,
    TaskListActionsComponent,
    TaskTableComponent,
  ],
  providers: [RecentFolders, RowActions, TaskCreation, TaskListView],
  templateUrl: './tasks-list.html',
  styleUrl: './tasks-list.css',
})
export class TasksListComponent {
  protected readonly view = inject(TaskListView);
  private readonly creation = inject(TaskCreation);
  private readonly folders = inject(RecentFolders);
  private readonly tasks = inject(TaskStore);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  private readonly injector = inject(Injector);
  private readonly filterBar = viewChild(TaskFilterBarComponent);
  private readonly form = viewChild(TaskCreationFormComponent);
  private readonly table = viewChild(TaskTableComponent);

  /** The page around it has a header already. */
  readonly embedded = input(false, { transform: booleanAttribute });

  readonly initialLoading = this.view.initialLoading.asReadonly();
  readonly refreshing = this.view.refreshing.asReadonly();
  readonly openingIde = signal(false);
  readonly showCreate = this.creation.showCreate;

  protected readonly placeholders = [62, 38, 81, 47, 70, 33, 55, 76];

  constructor() {
    inject(DestroyRef).onDestroy(() => this.view.abandonRefresh());
    inject(ActivatedRoute)
      .queryParamMap.pipe(takeUntilDestroyed())
      .subscribe((query) => {
        const status = STATUS_OPTIONS.find(({ value }) => value === query.get('status'))?.value;
        const type = TYPE_OPTIONS.find(({ value }) => value === query.get('type'))?.value;
        if (status || type) {
          this.view.setFilters({ ...(status && { status }), ...(type && { type }) });
        }
      });
    useScreenKeys({
      'mod+f': () => this.filterBar()?.focus(),
      'mod+n': () => {
        this.showCreate.set(true);
        // It takes the focus itself when it opens, not when it is open already.
        this.form()?.focus();
      },
    });
    const agents = inject(ProviderStore);
    if (!agents.loaded()) agents.load().catch(() => undefined);
    void this.refresh();
  }

  refresh(): Promise<void> {
    return this.view.refresh();
  }

  /** Lets the user choose a folder, and opens it as a workspace. */
  async openStandaloneIde(): Promise<void> {
    if (this.openingIde()) return;
    this.openingIde.set(true);
    try {
      const path = await this.tasks.selectFolder();
      if (!path) return;
      const { id } = await this.tasks.openFolderInCode(path);
      await this.router.navigate(['/tasks', id, 'workspace']);
      await this.folders.load().catch(() => undefined);
    } catch (error) {
      this.toasts.error('Workspace Not Opened', failureText(error, 'Try again.'));
    } finally {
      this.openingIde.set(false);
    }
  }

  protected focusTable(event: Event): void {
    // The arrow keys of a choice or a day belong to that.
    if (!(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    this.table()?.focus();
  }

  /** The user is where the new task is: Enter opens it. */
  protected showCreated(key: string): void {
    if (this.view.filtered().every((row) => row.key !== key)) this.view.clearFilters();
    this.view.pages.goTo(1);
    afterNextRender(() => this.table()?.show(key), { injector: this.injector });
  }
}
