/*
 * Shows choices as a row of toggle buttons and reports a click to the parent, which owns the
 * choice and hands it back through an input. Only one chip is a Tab stop, and the arrow keys move
 * focus between chips without choosing. After a render with new chips, and when the window changes
 * size, the row is measured. The result decides whether the two scroll buttons stand beside it.
 */
import {
  Component,
  ElementRef,
  afterRenderEffect,
  computed,
  inject,
  input,
  output,
  signal,
} from '@angular/core';

import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import type { IconName } from '../icon/icons';
import { nextInTurn } from '../menu/arrow-keys';

export interface Chip<Value> {
  /**
   * Identifies the chip: it is the tracking key of the list and is compared with === to the chosen
   * one. It must be unique in a row, and an object must be the same instance.
   */
  readonly value: Value;
  readonly label: string;
  readonly icon?: IconName;
  /**
   * Shown whenever it is not undefined, so a count of 0 is written out too.
   */
  readonly count?: number;
  /** A tooltip that says more. */
  readonly hint?: string;
}

/** How far a button moves the row, in pixels. */
const SCROLL_STEP = 220;

/** Choices in a row, of which one is chosen. A row that is too long scrolls. */
@Component({
  selector: 'qx-chip-row',
  imports: [IconButtonComponent, IconComponent],
  host: { '(window:resize)': 'measure()' },
  template: `
    @if (overflows()) {
      <button
        qxIconButton="chevron-left"
        small
        tabindex="-1"
        title="Scroll left"
        [label]="'Scroll ' + label().toLowerCase() + ' left'"
        (click)="scroll(row, -1)"
      ></button>
    }
    <div
      #row
      class="row"
      role="group"
      [attr.aria-label]="label()"
      (keydown.arrowRight)="walk($event, row, 1)"
      (keydown.arrowLeft)="walk($event, row, -1)"
    >
      @for (chip of chips(); track chip.value) {
        <button
          type="button"
          [tabindex]="chip.value === stop() ? 0 : -1"
          [attr.aria-pressed]="chip.value === chosen()"
          [title]="chip.hint ?? ''"
          (click)="choose.emit(chip.value)"
        >
          @if (chip.icon) {
            <qx-icon [name]="chip.icon" [size]="14" />
          }
          <b [title]="chip.hint ? '' : chip.label">{{ chip.label }}</b>
          @if (chip.count !== undefined) {
            &ngsp;<span>{{ chip.count.toLocaleString() }}</span>
          }
        </button>
      }
    </div>
    @if (overflows()) {
      <button
        qxIconButton="chevron-right"
        small
        tabindex="-1"
        title="Scroll right"
        [label]="'Scroll ' + label().toLowerCase() + ' right'"
        (click)="scroll(row, 1)"
      ></button>
    }
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--qx-space-1);
      align-items: center;
      min-width: 0;
    }

    /* The focus ring has its room inside of what scrolls, and the chips begin where the row does. */
    .row {
      display: flex;
      gap: 0.375rem;
      min-width: 0;
      margin-inline: -3px;
      padding: 3px;
      overflow: auto hidden;
      scrollbar-width: none;
    }

    .row button {
      display: flex;
      flex: none;
      gap: 0.375rem;
      align-items: center;
      max-width: 16rem;
      min-height: 1.75rem;
      padding: 0 0.7rem;
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius-round);
      background: none;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
      white-space: nowrap;
      cursor: pointer;
    }

    b {
      overflow: hidden;
      font-weight: inherit;
      text-overflow: ellipsis;
    }

    .row button:hover {
      background: var(--qx-hover);
      color: var(--qx-text);
    }

    .row [aria-pressed='true'] {
      border-color: transparent;
      background: var(--qx-selected);
      color: var(--qx-text);
      font-weight: 500;
    }

    /* A screen may do without them where the row would be too long. */
    .row qx-icon {
      display: var(--chip-icon, inline-flex);
    }

    [aria-pressed='true'] qx-icon {
      color: var(--qx-accent);
    }

    span {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      font-variant-numeric: tabular-nums;
    }
  `,
})
export class ChipRowComponent<Value> {
  /** What is chosen here, such as "Categories". */
  readonly label = input('');
  readonly chips = input.required<readonly Chip<Value>[]>();
  readonly chosen = input.required<Value>();
  /**
   * Fires on each click, even on the chip already chosen. Nothing changes here until the parent
   * updates the chosen input.
   */
  readonly choose = output<Value>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly overflows = signal(false);

  /** Where Tab stops: the chosen one may be gone. */
  protected readonly stop = computed(() => {
    // With chips a and b and a chosen value c that is no longer listed, Tab stops at a. Without
    // this fallback no chip would have tabindex 0. An empty row gives undefined.
    const chips = this.chips();
    return (chips.find(({ value }) => value === this.chosen()) ?? chips[0])?.value;
  });

  constructor() {
    // Reading the chips is what makes the effect run again when they change. It has to wait for
    // the render, since the width can only be measured once the new buttons are in the page.
    afterRenderEffect(() => {
      this.chips();
      this.measure();
    });
  }

  protected measure(): void {
    const row = this.element.querySelector('.row');
    // The row's 3px padding and -3px margins on both sides make a fitting row 6px wider than the
    // host, and one more pixel absorbs rounding. In a host of 400px, 406 still fits and 408
    // overflows. The host is measured because the scroll buttons take their room from the row:
    // comparing with the row's own width would let them influence whether they are needed.
    this.overflows.set(row !== null && row.scrollWidth > this.element.clientWidth + 7);
  }

  protected scroll(row: HTMLElement, way: 1 | -1): void {
    // Users who ask for less motion get a jump in place of the glide.
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    row.scrollBy({ left: way * SCROLL_STEP, behavior: isCalm ? 'auto' : 'smooth' });
  }

  protected walk(event: Event, row: HTMLElement, way: 1 | -1): void {
    // Keeps the browser from also scrolling the row by itself. Only focus moves here, and the
    // focused chip is chosen by a click, Enter or Space.
    event.preventDefault();
    const chips = [...row.querySelectorAll('button')];
    const current = chips.find((chip) => chip === document.activeElement);
    nextInTurn(chips, current, way)?.focus();
  }
}
