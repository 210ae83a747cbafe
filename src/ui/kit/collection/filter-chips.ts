import {
  Component,
  ElementRef,
  afterRenderEffect,
  computed,
  inject,
  input,
  signal,
} from '@angular/core';

import { IconButtonComponent } from '../icon/icon-button';
import { nextInTurn } from '../menu/arrow-keys';
import type { Collection } from './collection';
import { ALL } from './filters';

/** How far a button moves the row, in pixels. */
const SCROLL_STEP = 220;

/** The choices of one filter in a row, each with how many records it has. */
@Component({
  selector: 'qx-filter-chips',
  imports: [IconButtonComponent],
  host: { '(window:resize)': 'measure()' },
  template: `
    @if (overflows()) {
      <button
        qxIconButton="chevron-left"
        small
        tabindex="-1"
        label="Scroll back"
        (click)="scroll(row, -1)"
      ></button>
    }
    <div
      #row
      class="row"
      role="group"
      [attr.aria-label]="filter()?.label"
      (keydown.arrowRight)="walk($event, row, 1)"
      (keydown.arrowLeft)="walk($event, row, -1)"
    >
      @for (chip of chips(); track chip.value) {
        <button
          type="button"
          [tabindex]="chip.value === stop() ? 0 : -1"
          [attr.aria-pressed]="chip.value === chosen()"
          (click)="choose(chip.value)"
        >
          {{ chip.label }} <span>{{ chip.count.toLocaleString() }}</span>
        </button>
      }
    </div>
    @if (overflows()) {
      <button
        qxIconButton="chevron-right"
        small
        tabindex="-1"
        label="Scroll on"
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

    .row {
      display: flex;
      gap: 0.375rem;
      min-width: 0;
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
      overflow: hidden;
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius-round);
      background: none;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
      text-overflow: ellipsis;
      white-space: nowrap;
      cursor: pointer;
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

    span {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      font-variant-numeric: tabular-nums;
    }
  `,
})
export class FilterChipsComponent<Item> {
  readonly list = input.required<Collection<Item>>();
  /** Of the filter. */
  readonly name = input.required<string>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly overflows = signal(false);

  protected readonly filter = computed(() => {
    const filter = this.list().options.filters[this.name()];
    return filter?.kind === 'choice' ? filter : undefined;
  });
  protected readonly chosen = computed(() => this.list().filters()[this.name()] ?? ALL);
  protected readonly chips = computed(() => {
    const filter = this.filter();
    if (!filter) return [];
    const records = this.list().records();
    const { options } = filter;
    const choices = typeof options === 'function' ? options(records) : options;
    return [
      { value: ALL, label: filter.all, count: records.length },
      ...choices.map(({ value, label }) => {
        const { length } = records.filter((record) => filter.matches(record, value));
        return { value, label, count: length };
      }),
    ];
  });

  /** Where Tab stops: the last record of the chosen one may be gone. */
  protected readonly stop = computed(() =>
    this.chips().some(({ value }) => value === this.chosen()) ? this.chosen() : ALL,
  );

  constructor() {
    afterRenderEffect(() => {
      this.chips();
      this.measure();
    });
  }

  protected measure(): void {
    const row = this.element.querySelector('.row');
    this.overflows.set(row !== null && row.scrollWidth > this.element.clientWidth + 1);
  }

  protected choose(value: string): void {
    this.list().setFilters({ [this.name()]: value });
  }

  protected scroll(row: HTMLElement, way: 1 | -1): void {
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    row.scrollBy({ left: way * SCROLL_STEP, behavior: isCalm ? 'auto' : 'smooth' });
  }

  protected walk(event: Event, row: HTMLElement, way: 1 | -1): void {
    event.preventDefault();
    const chips = [...row.querySelectorAll('button')];
    const current = chips.find((chip) => chip === document.activeElement);
    nextInTurn(chips, current, way)?.focus();
  }
}
