/*
 * Lists the runs of the task named in the address and hands their steps on to the view of
 * variables. An effect asks the store to select the task whenever the id changes and the store
 * does not already hold it. What shows is then derived from the store's signals, while `problem`
 * holds the text for a read that failed or found nothing.
 */
import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { RouterLink } from '@angular/router';

import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { IconComponent } from '../../../kit/icon/icon';
import { escapeLeadsTo } from '../../../kit/keyboard/escape-leads-to';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { PageStateComponent } from '../../../kit/page/page-state';
import { failureText } from '../../../services/failure-text';
import { LatestRequest } from '../../../services/latest-request';
import { TaskStore } from '../../../services/task-store';
import { AttemptCardComponent } from './attempt-card';
import { runAttempts } from './run-attempts';
import { TimeTravelComponent } from './time-travel';

/** Every time that a task ran, and what its variables were after each step. */
@Component({
  selector: 'qx-task-history-page',
  imports: [
    AttemptCardComponent,
    IconComponent,
    PageHeaderComponent,
    PageStateComponent,
    RouterLink,
    StatusBadgeComponent,
    TimeTravelComponent,
  ],
  templateUrl: './task-history-page.html',
  styleUrl: './task-history-page.css',
})
export default class TaskHistoryPageComponent {
  /** From the address. */
  readonly id = input.required<string>();

  private readonly store = inject(TaskStore);
  /** The store may still hold the task that was open before. */
  protected readonly task = computed(() => {
    // With T1 still in the store and T2 in the address this gives `undefined`, so the page treats
    // T2 as not loaded yet.
    const task = this.store.selected();
    return task?.id === this.id() ? task : undefined;
  });
  protected readonly steps = this.store.selectedSteps;
  protected readonly attempts = computed(() => runAttempts(this.steps()));

  private readonly request = new LatestRequest();
  /** Why there is nothing to show. */
  protected readonly problem = signal('');

  constructor() {
    escapeLeadsTo(() => `/tasks/${this.id()}`);
    effect(() => {
      const id = this.id();
      // Only the id may start a load. If the task or anything read inside `load` were tracked, a
      // change in the store would run the effect again.
      if (!untracked(this.task)) untracked(() => this.load(id));
    });
  }

  protected async load(id: string): Promise<void> {
    // When the id changes from T1 to T2 during a read, the late result of T1 must not write its
    // problem over the page of T2.
    const isLatest = this.request.begin();
    this.problem.set('');
    try {
      await this.store.select(id);
      // The read went through, yet the store holds no task with this id.
      if (isLatest() && !this.task()) this.problem.set('This task no longer exists.');
    } catch (error) {
      if (isLatest()) this.problem.set(failureText(error, 'The history could not be read.'));
    }
  }
}
