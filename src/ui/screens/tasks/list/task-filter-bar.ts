/*
 * Draws the search field, selects, date pickers and Clear button above the task list, and holds no
 * filter state of its own. The controls read their value from the filters of the injected
 * TaskListView and send a change back through setFilters, naming just the one filter they stand
 * for. The view then narrows its rows, and the line of text below the controls follows by signal.
 * A parent can call focus to put the user in the search field.
 */
import { Component, computed, inject, viewChild } from '@angular/core';

import { DatePickerComponent } from '../../../kit/date/date-picker';
import { SelectComponent } from '../../../kit/select/select';
import { SearchFieldComponent } from '../../../kit/small/search-field';
import { ALL, STATUS_OPTIONS, TYPE_OPTIONS } from './task-filters';
import { TaskListView } from './task-list-view';

/** Searches and filters the list. */
@Component({
  selector: 'qx-task-filter-bar',
  imports: [DatePickerComponent, SearchFieldComponent, SelectComponent],
  host: { class: 'qx-toolbar', role: 'search', 'aria-label': 'Task filters' },
  template: `
    <qx-search-field
      label="Search by name"
      placeholder="Search by name"
      [value]="view.filters().search"
      (valueChange)="view.setFilters({ search: $event })"
    />
    <qx-select
      ariaLabel="Type"
      [searchable]="false"
      [options]="types"
      [value]="view.filters().type"
      (valueChange)="view.setFilters({ type: $event ?? all })"
    />
    <qx-select
      ariaLabel="Status"
      [options]="statuses"
      [value]="view.filters().status"
      (valueChange)="view.setFilters({ status: $event ?? all })"
    />
    <qx-select
      ariaLabel="Project"
      [options]="view.projectSelectOptions()"
      [value]="view.filters().project"
      (valueChange)="view.setFilters({ project: $event ?? all })"
    />
    <qx-date-picker
      placeholder="From"
      title="From"
      [value]="view.filters().fromDate"
      (valueChange)="view.setFilters({ fromDate: $event })"
    />
    <qx-date-picker
      placeholder="To"
      title="To"
      [value]="view.filters().toDate"
      (valueChange)="view.setFilters({ toDate: $event })"
    />
    <button
      type="button"
      class="qx-button qx-button-ghost"
      [attr.aria-disabled]="!view.hasActiveFilters()"
      (click)="view.clearFilters()"
    >
      Clear
    </button>
    <p role="status">{{ summary() }}</p>
  `,
  styles: `
    :host {
      margin: 0;
    }

    qx-search-field {
      flex: 1 1 9rem;
    }

    qx-select {
      flex: 0 1 7.375rem;
    }

    qx-date-picker {
      flex: 0 1 7.25rem;
    }

    /* Keeps its place, so that the list stays where it is. */
    p {
      flex: 1 0 100%;
      min-height: 1.125rem;
      margin-block: -0.375rem 0.125rem;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      line-height: 1.125rem;
    }
  `,
})
export class TaskFilterBarComponent {
  protected readonly view = inject(TaskListView);
  /**
   * A required query throws when it is read before the template has rendered, so focus must not be
   * called from a constructor.
   */
  private readonly search = viewChild.required(SearchFieldComponent);

  /**
   * Stands in for the null or undefined that a select emits, so that the filter goes back to
   * matching everything.
   */
  protected readonly all = ALL;
  protected readonly types = TYPE_OPTIONS;
  protected readonly statuses = STATUS_OPTIONS;
  /**
   * With 3 of 12 rows left it reads "3 of 12 match the filters." Without active filters it is
   * empty, and the paragraph stays in the page so that the status region is there before its text
   * changes.
   */
  protected readonly summary = computed(() => {
    if (!this.view.hasActiveFilters()) return '';
    return `${this.view.filtered().length} of ${this.view.combinedItems().length} match the filters.`;
  });

  focus(): void {
    this.search().focus();
  }
}
