import { Component, Injector, afterNextRender, inject, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivatedRoute, Router } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import { drawInParts } from '../../kit/list/draw-in-parts';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { TabDirective, TabsDirective } from '../../kit/tabs/tabs';
import { TaskDraft } from './create/task-draft';
import { TaskListActionsComponent } from './list/task-list-actions';
import { TasksListComponent } from './list/tasks-list';
import { TRIGGER_FILTERS, TriggersPanelComponent } from './triggers/triggers-panel';

const TABS = ['tasks', 'triggers'] as const;
type Tab = (typeof TABS)[number];

/** Holds the plain name of the tab that the user chose last. */
const TAB_KEY = 'tasks-workspace-tab';

/** All work, and what starts it. */
@Component({
  selector: 'qx-tasks-workspace',
  imports: [
    IconComponent,
    PageHeaderComponent,
    TabDirective,
    TabsDirective,
    TaskListActionsComponent,
    TasksListComponent,
    TriggersPanelComponent,
  ],
  templateUrl: './tasks-workspace.html',
  styles: `
    :host {
      display: flex;
      flex: 1 0 auto;
      flex-direction: column;
      container: page / inline-size;
    }

    qx-page-header {
      margin-bottom: 0;
    }

    @container page (width < 46rem) {
      qx-page-header {
        --qx-subtitle: none;
      }
    }

    .qx-tabs {
      flex: none;
      margin-bottom: var(--qx-space-3);
    }

    .qx-tab {
      display: inline-flex;
      align-items: center;
      gap: 0.375rem;
    }
  `,
})
export default class TasksWorkspaceComponent {
  protected readonly tab = signal<Tab>('tasks');
  /** The head of the page is drawn first, then the list: the window answers between them. */
  protected readonly drawnParts = drawInParts(1, (count) => count === 2);
  protected readonly list = viewChild(TasksListComponent);
  protected readonly triggers = viewChild(TriggersPanelComponent);

  private readonly draft = inject(TaskDraft);
  private readonly router = inject(Router);
  private readonly injector = inject(Injector);

  constructor() {
    inject(ActivatedRoute)
      .queryParamMap.pipe(takeUntilDestroyed())
      .subscribe((query) => {
        if (query.has('new')) this.openNewTask();
        else this.follow(query.get('tab'));
      });
  }

  /** Only what the user chooses is kept. */
  protected setTab(tab: Tab): void {
    this.tab.set(tab);
    try {
      localStorage.setItem(TAB_KEY, tab);
    } catch {
      // The choice lasts as long as the page.
    }
  }

  /** Once: the way back to the page shows the list. */
  private openNewTask(): void {
    this.draft.startVisit();
    this.draft.isOpen.set(true);
    void this.router.navigate(['/tasks'], { queryParams: { tab: 'tasks' }, replaceUrl: true });
  }

  /** The address may name a tab, or one kind of trigger. */
  private follow(wanted: string | null): void {
    const filter = TRIGGER_FILTERS.find((each) => each === wanted);
    const named = (name: string | null) => TABS.find((tab) => tab === name);
    const chosen = named(wanted) ?? named(localStorage.getItem(TAB_KEY)) ?? 'tasks';
    this.tab.set(filter ? 'triggers' : chosen);
    // A panel that is still to come has the filter that the user left it with, unless the address
    // names one.
    if (!filter) this.triggers()?.setFilter('all');
    else afterNextRender(() => this.triggers()?.setFilter(filter), { injector: this.injector });
  }
}
