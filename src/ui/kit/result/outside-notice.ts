/*
 * Shows a short notice with a button and emits `load` when that is pressed. It keeps no state and
 * loads nothing itself: the parent decides when the notice is there and what the press leads to.
 */
import { Component, output } from '@angular/core';

import { IconComponent } from '../icon/icon';

/** Stands above a page that somebody else may have written, as long as it loads nothing. */
@Component({
  selector: 'qx-outside-notice',
  imports: [IconComponent],
  template: `
    <qx-icon name="shield" [size]="13" />
    <span>Nothing from the web is loaded.</span>
    <button
      type="button"
      class="qx-button qx-button-small"
      title="Pictures, styles and fonts. Their servers learn what the page puts into their addresses"
      (click)="load.emit()"
    >
      Load it
    </button>
  `,
  styles: `
    :host {
      display: flex;
      flex: none;
      gap: var(--qx-space-2);
      align-items: center;
      padding: var(--qx-space-1) var(--qx-space-2) var(--qx-space-1) var(--qx-space-3);
      border-bottom: 1px solid var(--qx-border);
      background: var(--qx-surface);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    span {
      flex: 1;
      min-width: 0;
    }
  `,
})
export class OutsideNoticeComponent {
  /**
   * Carries no value. `ResultPreviewComponent` answers by setting `loadsOutside`, which also takes
   * the notice away.
   */
  readonly load = output();
}
