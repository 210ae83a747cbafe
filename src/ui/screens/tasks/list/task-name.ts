import { Component, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import { liveDetail } from './live-detail';
import type { TaskRow } from './task-row';

/** What a task or schedule is called, and beside it what happens there. */
@Component({
  selector: 'qx-task-name',
  imports: [RouterLink],
  template: `
    @let item = row();
    @if (item.isSchedule) {
      <span class="title" [title]="item.name">{{ item.name }}</span>
    } @else {
      <a class="title" tabindex="-1" [title]="item.name" [routerLink]="['/tasks', item.id]">{{
        item.name
      }}</a>
    }
    @if (detail(); as detail) {
      <span class="detail" [class]="detail.tone" [title]="detail.text">{{ detail.text }}</span>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      align-items: baseline;
      gap: var(--qx-space-3);
    }

    /* The name has what it needs first, and leaves some room for the beginning of a long text. */
    :host(:has(.detail)) {
      grid-template-columns: fit-content(68%) minmax(0, 1fr);
    }

    :host > * {
      overflow: hidden;
      text-overflow: ellipsis;
    }

    .title {
      color: var(--qx-text);
      font-weight: 500;
      text-decoration: none;
    }

    a:hover {
      text-decoration: underline;
    }

    .detail {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    .warning {
      color: var(--qx-warning);
    }

    .danger {
      color: var(--qx-danger);
    }

    .success {
      color: var(--qx-success);
    }
  `,
})
export class TaskNameComponent {
  readonly row = input.required<TaskRow>();

  protected readonly detail = liveDetail(this.row);
}
