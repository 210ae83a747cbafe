/*
 * Reads a value as rows and columns and shows them one page at a time. Each step is a computed
 * signal built on the one before: parse, filter by the search, sort by the chosen column, then
 * slice out the page. The user's actions only write the search text, the sort and the wanted page.
 * Because the page is limited again when it is read, it stays within range even when the data or
 * the search shrinks the list.
 */
import { Component, computed, input, signal } from '@angular/core';

import { formatCsvCell } from '#shared/templates/text-tools/csv';
import type { JsonRecord } from '#shared/workflow/json-value';

import { IconComponent } from '../../icon/icon';
import { SearchFieldComponent } from '../../small/search-field';
import { parseTableData } from './table-data';

const PAGE_SIZE = 5;
/**
 * Numbers within texts compare by their size, so `item 2` comes before `item 10`.
 */
const byText = new Intl.Collator(undefined, { numeric: true });

/** A value as a table, which can be searched, sorted and turned over. */
@Component({
  selector: 'qx-table-preview',
  imports: [IconComponent, SearchFieldComponent],
  template: `
    @if (searchable()) {
      <div class="tools">
        <qx-search-field
          label="Search the table"
          placeholder="Search…"
          [value]="tableSearch()"
          (valueChange)="search($event)"
        />
        <span class="qx-hint" role="status">{{ filteredTableRows().length }} rows</span>
      </div>
    }
    <div class="frame" tabindex="-1">
      <table class="qx-table">
        <thead>
          <tr>
            @for (column of tableData().columns; track column) {
              <th [attr.aria-sort]="orderOf(column)">
                @if (sortable()) {
                  <button type="button" (click)="toggleTableSort(column)">
                    {{ column }}
                    @if (column === sortColumn()) {
                      <qx-icon [name]="sortAsc() ? 'arrow-up' : 'arrow-down'" [size]="12" />
                    }
                  </button>
                } @else {
                  {{ column }}
                }
              </th>
            }
          </tr>
        </thead>
        <tbody>
          @for (row of pagedTableRows(); track $index) {
            <tr>
              @for (column of tableData().columns; track column) {
                <td>{{ cellOf(row, column) }}</td>
              }
            </tr>
          } @empty {
            <tr>
              <td class="none" [attr.colspan]="tableData().columns.length || 1">No rows</td>
            </tr>
          }
        </tbody>
      </table>
    </div>
    @if (totalPages() > 1) {
      <div class="pager">
        <button
          type="button"
          class="qx-button qx-button-small"
          [attr.aria-disabled]="page() === 0 || null"
          (click)="setTablePage(page() - 1)"
        >
          Previous
        </button>
        <span class="qx-hint" role="status">Page {{ page() + 1 }} of {{ totalPages() }}</span>
        <button
          type="button"
          class="qx-button qx-button-small"
          [attr.aria-disabled]="page() === totalPages() - 1 || null"
          (click)="setTablePage(page() + 1)"
        >
          Next
        </button>
      </div>
    }
  `,
  styleUrl: './table-preview.css',
})
export class TablePreviewComponent {
  readonly data = input<unknown>();
  readonly searchable = input(true);
  readonly sortable = input(true);
  readonly pageSize = input<number>();

  protected readonly tableSearch = signal('');
  /**
   * The page that was asked for, which can lie past the end once rows are gone. Read `page`
   * instead.
   */
  private readonly tablePage = signal(0);
  protected readonly sortColumn = signal<string | undefined>(undefined);
  protected readonly sortAsc = signal(true);

  protected readonly tableData = computed(() => parseTableData(this.data()));
  protected readonly filteredTableRows = computed(() => {
    const query = this.tableSearch().toLowerCase().trim();
    const { rows } = this.tableData();
    const column = this.sortColumn();
    // A row stays if any of its cells contains the query, compared in the same text form that the
    // table shows.
    const found = query
      ? rows.filter((row) =>
          Object.values(row).some((cell) => formatCsvCell(cell).toLowerCase().includes(query)),
        )
      : rows;
    // Without a chosen column the rows keep the order of the data.
    if (column === undefined) return found;
    const direction = this.sortAsc() ? 1 : -1;
    // Sorts a copy, since the rows belong to `tableData` and the third click on a heading must
    // bring their first order back. Turning the sign instead of reversing the list keeps equal
    // rows in their order in both directions.
    return found.toSorted(
      (one, other) =>
        direction * byText.compare(this.cellOf(one, column), this.cellOf(other, column)),
    );
  });
  /**
   * Missing, 0 and NaN give the default of 5. Fractions are rounded down and the result is at
   * least 1, so 2.7 gives 2 and -3 gives 1. A size of 0 would break the division below.
   */
  private readonly size = computed(() => Math.max(1, Math.floor(this.pageSize() || PAGE_SIZE)));
  /**
   * An empty table still has one page, which keeps the last page index from becoming -1.
   */
  protected readonly totalPages = computed(() =>
    Math.max(1, Math.ceil(this.filteredTableRows().length / this.size())),
  );
  /** The value may have lost rows since. */
  protected readonly page = computed(() => Math.min(this.tablePage(), this.totalPages() - 1));
  /**
   * With 12 rows and a size of 5, the page with index 2 takes rows 10 to 14 and finds two.
   */
  protected readonly pagedTableRows = computed(() =>
    this.filteredTableRows().slice(this.page() * this.size(), (this.page() + 1) * this.size()),
  );

  protected cellOf(row: JsonRecord, column: string): string {
    // Records in a list need not share their keys, so a missing cell is blank. Checking for an own
    // key keeps a column named `toString` from reading the inherited function.
    return Object.hasOwn(row, column) ? formatCsvCell(row[column]) : '';
  }

  protected orderOf(column: string): 'ascending' | 'descending' | null {
    // With null, Angular leaves the attribute out.
    if (column !== this.sortColumn()) return null;
    return this.sortAsc() ? 'ascending' : 'descending';
  }

  protected search(text: string): void {
    this.tableSearch.set(text);
    // A new search starts at its first page rather than somewhere in the middle of the results.
    this.tablePage.set(0);
  }

  /** Up, then down, then as it was. */
  protected toggleTableSort(column: string): void {
    // Read before the column is set, as both lines below depend on the state before the click. A
    // new column starts upwards, a second click turns it, and a third clears the column and resets
    // the direction to upwards.
    const isSame = column === this.sortColumn();
    this.sortColumn.set(isSame && !this.sortAsc() ? undefined : column);
    this.sortAsc.set(!isSame || !this.sortAsc());
  }

  protected setTablePage(page: number): void {
    // The pager buttons are marked only with `aria-disabled` and still take clicks, so a step past
    // either end has to be stopped here.
    this.tablePage.set(Math.max(0, Math.min(page, this.totalPages() - 1)));
  }
}
