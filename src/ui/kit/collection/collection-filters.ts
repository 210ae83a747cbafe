/*
 * Draws one control for each filter that a collection declares, along with a button to clear them,
 * the choice between cards and table, and a status line with the counts. The values live in the
 * collection: controls read them from there and write each change back, so nothing is stored here.
 * The list of fields is computed from the declared filters, and the kind of each decides which
 * control the template draws.
 */
import { Component, booleanAttribute, computed, input, viewChild } from '@angular/core';

import { DatePickerComponent } from '../date/date-picker';
import { IconButtonComponent } from '../icon/icon-button';
import { SelectComponent } from '../select/select';
import { SearchFieldComponent } from '../small/search-field';
import type { Collection } from './collection';
import { ALL, type CollectionFilter } from './filters';

/** Searches, filters and draws a list anew. */
@Component({
  selector: 'qx-collection-filters',
  imports: [DatePickerComponent, IconButtonComponent, SearchFieldComponent, SelectComponent],
  host: { class: 'qx-toolbar', role: 'search', '[attr.aria-label]': "'Filter ' + list().nouns" },
  template: `
    @for (field of fields(); track field.name) {
      @let filter = field.filter;
      @let value = list().filters()[field.name] ?? '';
      @switch (filter.kind) {
        @case ('search') {
          <qx-search-field
            [class.has-modes]="hasModes()"
            [label]="filter.label"
            [placeholder]="filter.placeholder ?? filter.label"
            [value]="value"
            (valueChange)="set(field.name, $event)"
          />
        }
        @case ('choice') {
          <!-- A choice counts also when the last record that it is of has gone. -->
          <qx-select
            [placeholder]="value"
            [ariaLabel]="filter.label"
            [searchable]="field.options.length > 8"
            [options]="field.options"
            [value]="value"
            (valueChange)="set(field.name, $event ?? all)"
          />
        }
        @case ('day') {
          <qx-date-picker
            [ariaLabel]="filter.label"
            [placeholder]="filter.label"
            [title]="filter.label"
            [value]="value"
            (valueChange)="set(field.name, $event)"
          />
        }
      }
    }
    @if (list().hasActiveFilters()) {
      <button type="button" class="qx-button qx-button-ghost" (click)="clear()">Clear</button>
    }
    <ng-content />
    @if (hasModes()) {
      <div class="qx-toolbar-end">
        @for (mode of modes; track mode.id) {
          <button
            [qxIconButton]="mode.icon"
            [label]="mode.label"
            [size]="16"
            [attr.aria-pressed]="list().viewMode() === mode.id"
            (click)="list().setViewMode(mode.id)"
          ></button>
        }
      </div>
    }
    <p role="status">
      @if (list().hasActiveFilters()) {
        Showing {{ list().filtered().length.toLocaleString() }} of
        {{ list().records().length.toLocaleString() }} {{ list().nouns }} matching your filters.
      }
      {{ list().options.leftOut?.() }}
    </p>
  `,
  styles: `
    :host {
      margin: 0;
    }

    qx-search-field {
      flex: 4 1 9rem;
      max-width: 24rem;
    }

    qx-select {
      flex: 1 1 7.375rem;
      max-width: 9rem;
    }

    qx-date-picker {
      flex: 0 1 7.25rem;
    }

    /* Keeps its place, so that the list stays where it is. */
    p {
      flex: 1 0 100%;
      min-height: 1.125rem;
      margin-block: -0.25rem 0.125rem;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      line-height: 1.125rem;
    }

    /* The choice between cards and table stays beside the filters. */
    @container page (width < 44rem) {
      .has-modes {
        flex-basis: 6rem;
      }

      .has-modes ~ qx-select {
        flex-basis: 6.75rem;
      }
    }
  `,
})
export class CollectionFiltersComponent<Item> {
  readonly list = input.required<Collection<Item>>();
  /** The user may choose between cards and a table. */
  readonly hasModes = input(false, { transform: booleanAttribute });

  /**
   * Missing when the collection declares no search filter; focusing then does nothing.
   */
  private readonly search = viewChild(SearchFieldComponent);

  protected readonly all = ALL;
  protected readonly modes = [
    { id: 'grid', icon: 'grid', label: 'Cards' },
    { id: 'list', icon: 'list', label: 'Table' },
  ] as const;
  /**
   * The controls stand in the order in which the filters are declared. A choice marked asChips is
   * left out here, while searches and days always get a control. Because the options are worked
   * out along the way, a choice whose options depend on the records is computed again when these
   * change.
   */
  protected readonly fields = computed(() =>
    Object.entries(this.list().options.filters)
      .filter(([, filter]) => filter.kind !== 'choice' || !filter.asChips)
      .map(([name, filter]) => ({ name, filter, options: this.optionsOf(filter) })),
  );

  focus(): void {
    this.search()?.focus();
  }

  /** The button goes with the filters. */
  protected clear(): void {
    // Clearing removes the very button that was pressed, which would leave the keyboard without a
    // place. The search field takes the focus instead.
    this.list().clearFilters();
    this.focus();
  }

  protected set(name: string, value: string): void {
    // Only the changed filter is handed over, under its declared name. An emptied choice arrives
    // here as ALL, since the template replaces a missing value with it.
    this.list().setFilters({ [name]: value });
  }

  /**
   * Kinds other than a choice get an empty list, so that each field has the same shape.
   */
  private optionsOf(filter: CollectionFilter<Item>) {
    if (filter.kind !== 'choice') return [];
    const { all, options } = filter;
    // A function gets all records, not the filtered ones. Otherwise picking one option could make
    // the others vanish from the list.
    const choices = typeof options === 'function' ? options(this.list().records()) : options;
    // The entry for everything comes first and counts as an option. The template makes a select
    // searchable above 8 options, so 7 choices give 8 entries and no search, while 8 choices give
    // 9 and have one.
    return [{ value: ALL, label: all }, ...choices];
  }
}
