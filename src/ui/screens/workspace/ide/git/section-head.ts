/*
 * Draws a heading whose title is a button that flips `expanded`, with room for further buttons
 * projected after it. It hides nothing itself: the list belongs to the owner, which renders it or
 * not by the same value.
 */
import { Component, input, model } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';

/** The line above a list, which opens and closes it. Buttons may stand at its end. */
@Component({
  selector: 'qx-section-head',
  imports: [IconComponent],
  template: `
    <button
      type="button"
      class="title"
      data-row
      [attr.aria-expanded]="expanded()"
      (click)="expanded.set(!expanded())"
    >
      <qx-icon [name]="expanded() ? 'chevron' : 'chevron-right'" [size]="12" />
      <span>{{ title() }}</span>
    </button>
    <ng-content />
  `,
  styles: `
    :host {
      position: sticky;
      z-index: 1;
      top: 0;
      display: flex;
      align-items: center;
      padding-inline: var(--qx-space-2);
      background: var(--qx-bg-elevated);
    }

    .title {
      display: flex;
      flex: 1;
      min-width: 0;
      align-items: center;
      gap: 0.375rem;
      height: 1.875rem;
      padding: 0;
      border: 0;
      background: none;
      color: var(--qx-text);
      font-size: var(--qx-type-small);
      font-weight: 600;
      text-align: start;
      white-space: nowrap;
      cursor: pointer;
    }

    span {
      overflow: hidden;
      text-overflow: ellipsis;
    }

    .title:focus-visible {
      outline-offset: -2px;
    }
  `,
})
export class SectionHeadComponent {
  readonly title = input.required<string>();
  /**
   * A model, so `[(expanded)]` carries the click back to the owner's signal. Being required, it
   * has no default here; both lists that use it start open.
   */
  readonly expanded = model.required<boolean>();
}
