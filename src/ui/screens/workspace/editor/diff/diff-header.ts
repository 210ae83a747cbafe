/*
 * Draws the bar of a diff: the path, cut short with an ellipsis when the row is too narrow, a
 * button that closes the diff and, on request, one that takes the changes back. It changes nothing
 * itself; both clicks leave as events, and the parent acts on them.
 */
import { Component, input, output } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';

/** Says whose changes are shown, and leads back to the files. */
@Component({
  selector: 'qx-diff-header',
  imports: [IconComponent],
  template: `
    <qx-icon name="git" [size]="14" />
    <span class="path" [title]="path()">Diff · {{ path() }}</span>
    @if (canUndo()) {
      <button
        type="button"
        class="qx-button qx-button-small"
        title="Set this file back to how it was before the agent began"
        (click)="undo.emit()"
      >
        <qx-icon name="undo" [size]="13" />Undo in this file…
      </button>
    }
    <button type="button" class="qx-button qx-button-small" (click)="closed.emit()">
      Close Diff
    </button>
  `,
  styles: `
    :host {
      display: flex;
      flex: none;
      align-items: center;
      gap: var(--qx-space-2);
      height: 2.25rem;
      padding: 0 var(--qx-space-2) 0 var(--qx-space-3);
      border-bottom: 1px solid var(--qx-border);
      background: var(--qx-bg);
      font-size: var(--qx-type-control);
    }

    qx-icon {
      color: var(--qx-text-muted);
    }

    .path {
      flex: 1;
      min-width: 0;
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
  `,
})
export class DiffHeaderComponent {
  readonly path = input.required<string>();
  /**
   * Stays false unless the parent sets it, so by default a diff offers no way to undo.
   */
  readonly canUndo = input(false);
  readonly closed = output();
  /**
   * Carries no path, so the listener has to know which file is shown.
   */
  readonly undo = output();
}
