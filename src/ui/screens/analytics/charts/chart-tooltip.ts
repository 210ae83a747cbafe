/*
 * Keeps one tooltip for several charts in a signal and draws it beside the pointer. A chart calls
 * `showTooltip` on entering a mark, `moveTooltip` while the pointer moves on it, and `hideTooltip`
 * on leaving; the component only reads the signal. Null means that nothing is shown.
 */
import { Component, Injectable, computed, inject, signal } from '@angular/core';

interface TooltipRow {
  /**
   * Also the key by which the template tracks rows, so it should be unique within one tooltip.
   */
  readonly label: string;
  readonly value: string | number;
  readonly color: string;
}

interface Tooltip {
  /**
   * Both coordinates are relative to the window, which suits the fixed position of the box.
   */
  readonly x: number;
  readonly y: number;
  readonly title: string;
  readonly rows: readonly TooltipRow[];
}

/** What the pointer is on, for all charts of the page. */
@Injectable()
export class ChartTooltip {
  private readonly state = signal<Tooltip | null>(null);
  /**
   * Read-only, so that changes go through the methods below.
   */
  readonly shown = this.state.asReadonly();

  showTooltip({ clientX: x, clientY: y }: MouseEvent, title: string, rows: readonly TooltipRow[]) {
    this.state.set({ x, y, title, rows });
  }

  moveTooltip({ clientX: x, clientY: y }: MouseEvent): void {
    // Changes the position and keeps title and rows. Without an open tooltip the state stays null,
    // so a late move can't bring one back.
    this.state.update((tooltip) => tooltip && { ...tooltip, x, y });
  }

  hideTooltip(): void {
    this.state.set(null);
  }
}

/** Follows the pointer, on the side of it where there is room. */
@Component({
  selector: 'qx-chart-tooltip',
  template: `
    @if (tooltip.shown(); as shown) {
      <div
        [style.left.px]="shown.x"
        [style.top.px]="shown.y"
        [class.before]="isAtEnd()"
        aria-hidden="true"
      >
        <strong>{{ shown.title }}</strong>
        @for (row of shown.rows; track row.label) {
          <p>
            <i [style.background]="row.color"></i>{{ row.label }}: <b>{{ row.value }}</b>
          </p>
        }
      </div>
    }
  `,
  styles: `
    div {
      position: fixed;
      z-index: var(--qx-z-popover);
      min-width: 8rem;
      padding: var(--qx-space-2) var(--qx-space-3);
      border: 1px solid var(--qx-border-strong);
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
      box-shadow: var(--qx-shadow-elevated);
      font-size: var(--qx-type-small);
      pointer-events: none;
      transform: translate(14px, -50%);
    }

    .before {
      transform: translate(calc(-100% - 14px), -50%);
    }

    p {
      display: flex;
      align-items: center;
      gap: 0.4em;
      color: var(--qx-text-muted);
      white-space: nowrap;
    }

    i {
      width: 0.5rem;
      height: 0.5rem;
      border-radius: 2px;
    }

    b {
      margin-inline-start: auto;
      color: var(--qx-text);
      font-weight: 500;
      font-variant-numeric: tabular-nums;
    }
  `,
})
export class ChartTooltipComponent {
  protected readonly tooltip = inject(ChartTooltip);
  /**
   * Within 220 pixels of the right edge the box goes to the left of the pointer: in a window of
   * 1000 pixels from x = 781 on. The width is no signal, so it is read again when the tooltip
   * changes, not on a resize alone.
   */
  protected readonly isAtEnd = computed(
    () => (this.tooltip.shown()?.x ?? 0) > window.innerWidth - 220,
  );
}
