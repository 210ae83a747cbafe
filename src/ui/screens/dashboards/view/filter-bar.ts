/*
 * Draws the filters of a dashboard and tells the parent which values the user has changed. Entries
 * gather in a draft that lies over the parent's values, so a control shows them before they apply.
 * The draft goes out as one change and is emptied, after which a control shows what the parent
 * passes back in.
 */
import { Component, DestroyRef, computed, inject, input, output, signal } from '@angular/core';

import type { GlobalFilter } from '#shared/dashboards/definition';
import type { GlobalFilterValues } from '#shared/dashboards/filters';
import { isBlank, valueText } from '#shared/dashboards/record-value';

import { DatePickerComponent } from '../../../kit/date/date-picker';
import { TimePickerComponent } from '../../../kit/date/time-picker';
import { IconComponent } from '../../../kit/icon/icon';
import { SelectComponent } from '../../../kit/select/select';
import { MultiFilterComponent } from './multi-filter';

/** How long typing pauses before its text applies: each letter would ask all sources again. */
const PAUSE = 400;

/**
 * Offered for a date range whose filter lists no options of its own.
 */
const RANGES = [
  { value: 'all', label: 'All time' },
  { value: 'today', label: 'Today' },
  { value: '24h', label: 'Last 24 hours' },
  { value: '7d', label: 'Last 7 days' },
  { value: '30d', label: 'Last 30 days' },
  { value: '90d', label: 'Last 90 days' },
  { value: '12m', label: 'Last 12 months' },
  { value: 'mtd', label: 'This month' },
  { value: 'qtd', label: 'This quarter' },
  { value: 'ytd', label: 'This year' },
];

/** The filters of a dashboard. What changes applies at once, or when the user searches. */
@Component({
  selector: 'qx-dashboard-filter-bar',
  imports: [
    DatePickerComponent,
    IconComponent,
    MultiFilterComponent,
    SelectComponent,
    TimePickerComponent,
  ],
  host: { role: 'search', 'aria-label': 'Dashboard filters', '[class.form]': 'isForm()' },
  templateUrl: './filter-bar.html',
  styleUrl: './filter-bar.css',
})
export class DashboardFilterBarComponent {
  readonly filters = input<readonly GlobalFilter[]>([]);
  readonly values = input<GlobalFilterValues>({});
  readonly layout = input('bar');
  readonly mode = input('live');
  readonly title = input('');
  /** Only what has changed. */
  readonly onFilterChange = output<GlobalFilterValues>();
  readonly onReset = output();

  protected readonly isForm = computed(() => this.layout() === 'search_grid');
  /** What was entered and does not apply yet. */
  private readonly draft = signal<GlobalFilterValues>({});
  private timer: ReturnType<typeof setTimeout> | undefined;

  protected readonly fields = computed(() => {
    // The draft comes second so that it wins: with 30d applied and 7d entered, the control shows
    // 7d.
    const values = { ...this.values(), ...this.draft() };
    return this.filters().map((filter) => {
      // Only own entries count, as a key such as "constructor" would otherwise find what every
      // object inherits.
      const value = Object.hasOwn(values, filter.key) ? values[filter.key] : undefined;
      return { filter, value, text: valueText(value), options: optionsOf(filter) };
    });
  });

  constructor() {
    // An Angular output throws if it emits after its component is destroyed, which a pause still
    // running would cause.
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
  }

  protected change(key: string, value: unknown, isTyping = false): void {
    this.draft.update((draft) => ({ ...draft, [key]: value }));
    // Each letter restarts the wait. A choice ends it, and its search takes the typed text along,
    // since both are in the draft.
    clearTimeout(this.timer);
    // The draft stays as it is until triggerSearch sends it or triggerReset drops it.
    if (this.mode() === 'manual') return;
    if (isTyping) this.timer = setTimeout(() => this.triggerSearch(), PAUSE);
    else this.triggerSearch();
  }

  protected triggerSearch(): void {
    clearTimeout(this.timer);
    const changes = this.draft();
    this.draft.set({});
    this.onFilterChange.emit(changes);
  }

  protected triggerReset(): void {
    clearTimeout(this.timer);
    // Entries that do not apply yet go too. With the timer left running, they would be sent right
    // after the reset.
    this.draft.set({});
    this.onReset.emit();
  }
}

/** As texts, because an address knows no other values. One of them means no choice. */
function optionsOf({ controlType, options }: GlobalFilter) {
  const own = options.map(({ value, label }) => ({
    value: valueText(value),
    label: label || valueText(value),
  }));
  // Returns before the "All" entry is added, because RANGES has its own "All time".
  if (controlType === 'date_range') return own.length > 0 ? own : RANGES;
  return own.some(({ value }) => isBlank(value)) ? own : [{ value: '', label: 'All' }, ...own];
}
