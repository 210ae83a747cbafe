/*
 * Shows a row's name and, when there is one, a live detail beside it. A task's name links to its
 * page, while a schedule's is plain text; the link is kept out of the Tab order. The host is one
 * line high and hides what wraps, so a detail without enough room disappears instead of squeezing
 * the name. Details under 14 characters keep their full width, and a warning caps the width of the
 * name so that it stays in view.
 */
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
      <span
        class="detail"
        [class]="detail.tone"
        [class.short]="detail.text.length < 14"
        [title]="detail.text"
        >{{ detail.text }}</span
      >
    }
  `,
  styles: `
    /* The name comes first: a text that finds little room beside it wraps out of sight. */
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: baseline;
      gap: 0 var(--qx-space-3);
      height: 1lh;
      overflow: hidden;
    }

    :host > * {
      max-width: 100%;
      overflow: hidden;
      text-overflow: ellipsis;
    }

    .detail {
      flex: 1 1 6rem;
    }

    .detail.short {
      flex: none;
    }

    /* What waits for the user always shows. */
    :host(:has(.warning)) .title {
      max-width: calc(100% - clamp(6rem, 45%, 8.75rem) - var(--qx-space-3));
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

  /**
   * Must come after row, as fields are set in order. The template shows no second span while the
   * detail is empty.
   */
  protected readonly detail = liveDetail(this.row);
}
