import {
  Component,
  ElementRef,
  computed,
  inject,
  input,
  model,
  output,
  signal,
} from '@angular/core';

import { IconComponent } from '../icon/icon';
import { type ListedOption, countRows, cutRuns, rowOf, runsOf } from './option-runs';
import type { SelectOption } from './select-option';

/** Rows that are drawn above and below the visible ones, so that lists of any length open at once. */
const SPARE_ROWS = 20;

/** Above and below the rows, in pixels. */
const PADDING = 4;

/** The options of a select, under the headings of their groups. */
@Component({
  selector: 'qx-option-list',
  imports: [IconComponent],
  host: {
    role: 'listbox',
    '[style.padding.px]': 'padding',
    '[style.--row.px]': 'rowHeight()',
    // Pressing an option leaves the focus where the keys work.
    '(mousedown)': '$event.preventDefault()',
    '(scroll)': 'onScroll()',
  },
  template: `
    <div [style.padding-top]="space().above" [style.padding-bottom]="space().below">
      @for (run of drawnRuns(); track run.key) {
        <div [attr.role]="run.group ? 'group' : null" [attr.aria-label]="run.group">
          @if (run.hasHeading) {
            <div class="heading" aria-hidden="true">{{ run.group }}</div>
          }
          @for (entry of run.options; track entry.index) {
            <button
              type="button"
              class="qx-popover-item"
              role="option"
              tabindex="-1"
              [id]="idPrefix() + entry.index"
              [disabled]="entry.option.disabled"
              [class.is-active]="entry.index === active()"
              [attr.aria-selected]="entry.option.value === value()"
              [attr.aria-posinset]="run.before + $index + 1"
              [attr.aria-setsize]="options().length"
              (click)="picked.emit(entry.option)"
              (pointermove)="active.set(entry.index)"
            >
              <span class="text">{{ entry.option.label }}</span>
              @if (entry.option.hint) {
                <span class="hint" [attr.data-tone]="entry.option.hintTone ?? 'warn'">{{
                  entry.option.hint
                }}</span>
              }
              @if (entry.option.value === value()) {
                <qx-icon name="check" [size]="14" />
              }
            </button>
          }
        </div>
      }
    </div>
  `,
  styleUrl: './option-list.css',
})
export class OptionListComponent<Value> {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly options = input.required<readonly ListedOption<Value>[]>();
  readonly value = input<Value | null>();
  /** The id of an option is this and its position in the full list. */
  readonly idPrefix = input.required<string>();
  readonly active = model.required<number>();
  readonly picked = output<SelectOption<Value>>();

  protected readonly padding = PADDING;
  protected readonly rowHeight = signal(30);
  private readonly topRow = signal(0);
  private readonly runs = computed(() => runsOf(this.options()));
  private readonly rows = computed(() => countRows(this.runs()));
  private readonly firstDrawn = computed(() => Math.max(0, this.topRow() - SPARE_ROWS));
  private readonly endDrawn = computed(() => Math.min(this.rows(), this.topRow() + 2 * SPARE_ROWS));

  protected readonly drawnRuns = computed(() =>
    cutRuns(this.runs(), this.firstDrawn(), this.endDrawn()),
  );
  /** Stands in for the rows that are not drawn. */
  protected readonly space = computed(() => ({
    above: `${this.firstDrawn() * this.rowHeight()}px`,
    below: `${(this.rows() - this.endDrawn()) * this.rowHeight()}px`,
  }));

  /** Scrolls if the active option lies outside of what shows. */
  showActive(at?: 'middle'): void {
    const height = this.element.querySelector<HTMLElement>('[role=option]')?.offsetHeight;
    if (height) this.rowHeight.set(height);
    const { clientHeight, scrollTop } = this.element;
    const top = rowOf(this.runs(), this.active()) * this.rowHeight();
    const bottom = top + this.rowHeight() + 2 * PADDING - clientHeight;
    // The row above shows too: it may be the heading.
    const nearest = Math.min(top - this.rowHeight(), Math.max(scrollTop, bottom));
    this.scrollTo(at === 'middle' ? (top + bottom) / 2 : nearest);
  }

  scrollTo(top: number): void {
    this.element.scrollTop = top;
    this.onScroll();
  }

  protected onScroll(): void {
    this.topRow.set(Math.floor(this.element.scrollTop / this.rowHeight()));
  }
}
