/*
 * Turns the id in the address into a loaded task and picks what to show: the loading view, the
 * task's page, an error with another try, or a notice that the task is gone. An effect follows the
 * id and calls `load`, which has the store select the task; `shown` then takes it from the store
 * if its id fits. `loading` and `failure` settle the rest.
 */
import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';

import { escapeLeadsTo } from '../../../kit/keyboard/escape-leads-to';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { PageStateComponent } from '../../../kit/page/page-state';
import { failureText } from '../../../services/failure-text';
import { LatestRequest } from '../../../services/latest-request';
import { TaskStore } from '../../../services/task-store';
import { TaskLoadingComponent } from './task-loading';
import { TaskPageComponent } from './task-page';

/** The address of one task. */
@Component({
  selector: 'qx-task-detail',
  imports: [PageHeaderComponent, PageStateComponent, TaskLoadingComponent, TaskPageComponent],
  template: `
    @if (loading()) {
      <qx-task-loading />
    } @else {
      <!-- Each task has a page of its own: nothing that was typed or opened for one meets another. -->
      @for (task of shown(); track task.id) {
        <qx-task-page [task]="task" />
      } @empty {
        <qx-page-header title="Task" [subtitle]="'Task ' + id()" />
        @if (failure()) {
          <qx-page-state
            kind="error"
            title="Task unavailable"
            actionLabel="Try again"
            actionIcon="refresh"
            [message]="failure()"
            (action)="load(id())"
          />
        } @else {
          <qx-page-state
            kind="empty"
            icon="tasks"
            title="This task no longer exists"
            message="It was deleted, or its address is wrong."
            actionLabel="Go to all tasks"
            actionLink="/tasks"
          />
        }
      }
    }
  `,
  styles: `
    qx-page-state {
      flex: 1;
    }

    :host {
      display: flex;
      flex: 1;
      flex-direction: column;
    }
  `,
})
export default class TaskDetailComponent {
  /** From the address. */
  readonly id = input.required<string>();

  private readonly store = inject(TaskStore);
  private readonly request = new LatestRequest();
  /**
   * True from the start, so the first render doesn't claim that the task is gone before the effect
   * has asked for it.
   */
  protected readonly loading = signal(true);
  protected readonly failure = signal('');
  /** The store may still hold the task that was open before. */
  protected readonly shown = computed(() => {
    // A list of one or none suits the template's loop, which tracks by id: going from A to B
    // destroys A's page and creates another.
    const task = this.store.selected();
    return task?.id === this.id() ? [task] : [];
  });

  constructor() {
    escapeLeadsTo(() => '/tasks');
    effect(() => {
      const id = this.id();
      // Without `untracked`, signals read on the way through `load` and the store would become
      // triggers too, and the task could load again without a new id.
      untracked(() => this.load(id));
    });
  }

  protected async load(id: string): Promise<void> {
    // If B is opened while A still loads, A's late failure or end must not touch the signals,
    // which by then speak of B.
    const isLatest = this.request.begin();
    this.loading.set(true);
    this.failure.set('');
    try {
      await this.store.select(id);
    } catch (error) {
      if (isLatest()) this.failure.set(failureText(error, 'The task could not be read.'));
    } finally {
      if (isLatest()) this.loading.set(false);
    }
  }
}
