/*
 * Offers one choice filter of a collection as a row of chips. The filter is looked up by name in
 * the options of the list, and its chips and the chosen value are derived from signals of that
 * list. A click writes back through `setFilters`, from which the chosen chip follows, so no state
 * is kept here.
 */
import { Component, computed, input } from '@angular/core';

import { ChipRowComponent } from '../small/chip-row';
import type { Collection } from './collection';
import { ALL } from './filters';

/** The choices of one filter in a row, each with how many records it has. */
@Component({
  selector: 'qx-filter-chips',
  imports: [ChipRowComponent],
  template: `
    <qx-chip-row
      [label]="filter()?.label ?? ''"
      [chips]="chips()"
      [chosen]="chosen()"
      (choose)="choose($event)"
    />
  `,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }
  `,
})
export class FilterChipsComponent<Item> {
  readonly list = input.required<Collection<Item>>();
  /** Of the filter. */
  readonly name = input.required<string>();

  /**
   * A name that is unknown or belongs to another kind of filter gives undefined, and then the row
   * has no label and no chips.
   */
  protected readonly filter = computed(() => {
    const filter = this.list().options.filters[this.name()];
    return filter?.kind === 'choice' ? filter : undefined;
  });
  protected readonly chosen = computed(() => this.list().filters()[this.name()] ?? ALL);
  /**
   * Counts over all records, not the filtered ones, so a search leaves the figures alone. With
   * three books, two of them poems, the chips say 3 for all and 2 for poems.
   */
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

  protected choose(value: string): void {
    this.list().setFilters({ [this.name()]: value });
  }
}
