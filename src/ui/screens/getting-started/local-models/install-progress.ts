/*
 * Draws a status line, a bar and a cancel button from its inputs alone. It keeps no state: a click
 * only emits `cancelled`, and the parent has to stop the work and take the component away.
 */
import { Component, input, output } from '@angular/core';

/** How far something has come that the user may cancel. */
@Component({
  selector: 'qx-install-progress',
  template: `
    <p>
      <span role="status">{{ status() }}</span>
      @if (percent() !== null) {
        <span class="percent">{{ percent() }}%</span>
      }
    </p>
    <progress max="100" [value]="percent() ?? 0" [attr.aria-label]="status()"></progress>
    <button
      type="button"
      class="qx-button qx-button-small"
      [attr.aria-label]="label()"
      (click)="cancelled.emit()"
    >
      Cancel
    </button>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1fr) auto;
      align-items: center;
      gap: var(--qx-space-1) var(--qx-space-3);
      font-size: var(--qx-type-small);
    }

    p {
      display: flex;
      justify-content: space-between;
      gap: var(--qx-space-2);
      min-width: 0;
      color: var(--qx-text-muted);
    }

    [role='status'] {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    .percent {
      font-variant-numeric: tabular-nums;
    }

    progress {
      grid-row: 2;
      width: 100%;
    }

    button {
      grid-row: 1 / 3;
      grid-column: 2;
    }
  `,
})
export class InstallProgressComponent {
  /**
   * Also names the bar for screen readers. The percentage stands outside the live region, so its
   * changes are not announced with the status.
   */
  readonly status = input.required<string>();
  /**
   * Null means that no figure is known: the text is left out and the bar stands at 0. A real 0
   * still shows "0%".
   */
  readonly percent = input<number | null>(null);
  /** Says what the button cancels. */
  readonly label = input.required<string>();
  readonly cancelled = output<void>();
}
