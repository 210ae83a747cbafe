/*
 * Draws the toolbar that searches and filters the workflows and switches between cards and table.
 * It holds no filter state: the controls show what WorkflowListView has and hand changes back to
 * it. A control passes setFilters just its own field, so keeping the other filters is up to the
 * view. The status paragraph stays in the page while its text comes and goes, which lets screen
 * readers announce a text such as "Showing 3 of 12 workflows".
 */
import { Component, inject, viewChild } from '@angular/core';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';
import { SearchFieldComponent } from '../../../kit/small/search-field';
import { ALL, STATUS_OPTIONS } from './workflow-filters';
import { WorkflowListView } from './workflow-list-view';

/** Searches, filters and draws the list anew. */
@Component({
  selector: 'qx-workflow-filter-bar',
  imports: [IconButtonComponent, SearchFieldComponent, SelectComponent],
  host: { class: 'qx-toolbar', role: 'search', 'aria-label': 'Workflow filters' },
  template: `
    <qx-search-field
      label="Search by name"
      placeholder="Search by name or category"
      [value]="view.filters().search"
      (valueChange)="view.setFilters({ search: $event })"
    />
    <qx-select
      ariaLabel="Category"
      [options]="view.categorySelectOptions()"
      [value]="view.filters().category"
      (valueChange)="view.setFilters({ category: $event ?? all })"
    />
    <qx-select
      ariaLabel="Status"
      [searchable]="false"
      [options]="statuses"
      [value]="view.filters().status"
      (valueChange)="view.setFilters({ status: $event ?? all })"
    />
    <button
      type="button"
      class="qx-button qx-button-ghost"
      [attr.aria-disabled]="!view.hasActiveFilters()"
      (click)="view.clearFilters()"
    >
      Clear
    </button>
    <div class="qx-toolbar-end">
      <button
        qxIconButton="grid"
        label="Cards"
        [size]="16"
        [attr.aria-pressed]="view.viewMode() === 'grid'"
        (click)="view.setViewMode('grid')"
      ></button>
      <button
        qxIconButton="list"
        label="Table"
        [size]="16"
        [attr.aria-pressed]="view.viewMode() === 'list'"
        (click)="view.setViewMode('list')"
      ></button>
    </div>
    <p role="status">
      @if (view.hasActiveFilters()) {
        Showing {{ view.filtered().length }} of {{ view.all().length }} workflows matching your
        filters.
      }
    </p>
  `,
  styles: `
    :host {
      margin: 0;
    }

    qx-search-field {
      flex: 1 1 9rem;
      max-width: 24rem;
    }

    qx-select {
      flex: 0 1 9rem;
    }

    /* Keeps its place, so that the list stays where it is. */
    p {
      flex: 1 0 100%;
      min-height: 1.125rem;
      margin-block: -0.125rem 0.125rem;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      line-height: 1.125rem;
    }

    @container page (width < 44rem) {
      qx-search-field {
        flex-basis: 6rem;
      }

      qx-select {
        flex-basis: 7.5rem;
      }
    }
  `,
})
export class WorkflowFilterBarComponent {
  protected readonly view = inject(WorkflowListView);
  /**
   * A required query throws when it is read before the child exists, so focus can be called only
   * once the bar has been drawn.
   */
  private readonly search = viewChild.required(SearchFieldComponent);

  /**
   * Takes the place of an empty choice, so a cleared select sets its filter back to ALL and not to
   * null. It is not view.all(), whose length is the total in the status text.
   */
  protected readonly all = ALL;
  protected readonly statuses = STATUS_OPTIONS;

  /**
   * Lets a host put the user into the search without reaching for the child, which stays private.
   */
  focus(): void {
    this.search().focus();
  }
}
