/*
 * Shows the cost breakdown as a table that can be searched, narrowed to one scope type, sorted and
 * paged. The rows come from the status in the shared Governance, pass through filteredBreakdown
 * together with the user's choices, and are then cut to the current page. These steps are computed
 * signals, so fresh figures flow through while search, sorting and page size stay as chosen.
 * Handlers that change which rows are listed, or their order, also return to page 1.
 */
import { Component, computed, inject, signal } from '@angular/core';

import { COST_SCOPE_TYPES } from '#shared/governance/cost-quality';

import { statusText } from '../../../kit/badge/status-text';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { PaginationComponent } from '../../../kit/pagination/pagination';
import { SelectComponent } from '../../../kit/select/select';
import { SearchFieldComponent } from '../../../kit/small/search-field';
import { percent, usd } from './amounts';
import { Governance } from './governance';
import { type ScopeFilter, type SortField, filteredBreakdown, tokensOf } from './usage-table';

const SCOPES: readonly { readonly value: ScopeFilter; readonly label: string }[] = [
  { value: 'ALL', label: 'All scopes' },
  ...COST_SCOPE_TYPES.map((value) => ({ value, label: statusText(value) })),
];
/**
 * Scope and Name share the field "name", so a click on one after the other counts as a second
 * click on the same column and turns the order round.
 */
const COLUMNS: readonly { readonly label: string; readonly field: SortField }[] = [
  { label: 'Scope', field: 'name' },
  { label: 'Name', field: 'name' },
  { label: 'Calls', field: 'calls' },
  { label: 'Tokens', field: 'tokens' },
  { label: 'Estimated cost', field: 'cost' },
  { label: 'Success', field: 'success' },
  { label: 'Retry rate', field: 'retry' },
];

/** Who caused which cost. */
@Component({
  selector: 'qx-attributed-usage',
  imports: [
    IconButtonComponent,
    IconComponent,
    PaginationComponent,
    SearchFieldComponent,
    SelectComponent,
  ],
  host: { class: 'qx-card' },
  templateUrl: './attributed-usage.html',
  styleUrl: './attributed-usage.css',
})
export class AttributedUsageComponent {
  protected readonly governance = inject(Governance);

  protected readonly scopes = SCOPES;
  protected readonly columns = COLUMNS;
  protected readonly pageSizes = [5, 10, 20, 50].map((value) => ({ value, label: String(value) }));
  protected readonly usd = usd;
  protected readonly tokensOf = tokensOf;

  protected readonly search = signal('');
  protected readonly scopeFilter = signal<ScopeFilter>('ALL');
  protected readonly sortField = signal<SortField>('cost');
  protected readonly sortDir = signal<'asc' | 'desc'>('desc');
  protected readonly pageSize = signal(10);
  /**
   * The page last asked for, which may lie beyond the end. Read page instead, which keeps it
   * within the rows there are.
   */
  private readonly wantedPage = signal(1);

  protected readonly filteredBreakdown = computed(() =>
    filteredBreakdown(this.governance.status()?.breakdown ?? [], {
      search: this.search(),
      scopeFilter: this.scopeFilter(),
      sortField: this.sortField(),
      sortDir: this.sortDir(),
    }),
  );
  /** Fresh figures may have fewer rows. */
  protected readonly page = computed(() => {
    // With 23 rows at 10 a page there are 3 pages, so a wanted page 5 shows page 3. No rows give 0
    // pages, and the outer Math.max still yields page 1.
    const pages = Math.ceil(this.filteredBreakdown().length / this.pageSize());
    return Math.max(1, Math.min(this.wantedPage(), pages));
  });
  protected readonly paginatedBreakdown = computed(() => {
    const start = (this.page() - 1) * this.pageSize();
    return this.filteredBreakdown().slice(start, start + this.pageSize());
  });
  protected readonly hasFilters = computed(
    () => this.search().trim() !== '' || this.scopeFilter() !== 'ALL',
  );

  protected onSearchChange(text: string): void {
    this.search.set(text);
    this.wantedPage.set(1);
  }

  protected onScopeFilterChange(scope: ScopeFilter | null): void {
    // An emptied selection arrives as null and counts as no restriction.
    this.scopeFilter.set(scope ?? 'ALL');
    this.wantedPage.set(1);
  }

  protected onPageChange(page: number): void {
    this.wantedPage.set(page);
  }

  protected onPageSizeChange(size: number): void {
    this.pageSize.set(size);
    this.wantedPage.set(1);
  }

  protected clearFilters(): void {
    this.onSearchChange('');
    this.onScopeFilterChange('ALL');
  }

  /** Names begin with A, figures with the highest. */
  protected toggleSort(field: SortField): void {
    const isAscending = this.sortDir() === 'asc';
    // Must be worked out before sortField is set, or each click would look like a second one on
    // the same column. From cost descending, a click on "calls" gives descending, and another
    // gives ascending.
    const ascends = this.sortField() === field ? !isAscending : field === 'name';
    this.sortField.set(field);
    this.sortDir.set(ascends ? 'asc' : 'desc');
    this.wantedPage.set(1);
  }

  protected rate(value: number | null): string {
    // A missing rate is kept apart from a real zero, which reads "0%".
    return value === null ? '—' : percent(value);
  }
}
