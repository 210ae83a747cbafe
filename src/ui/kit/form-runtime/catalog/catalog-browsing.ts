import { Injectable, computed, inject, signal, untracked } from '@angular/core';

import { IPC } from '#shared/channels';
import type { CatalogConfig } from '#shared/forms/catalog/catalog-config';
import { defaultCatalogConfig } from '#shared/forms/catalog/catalog-config';
import type { CatalogSortId } from '#shared/forms/catalog/catalog-limits';
import { CATALOG_SORT_OPTIONS } from '#shared/forms/catalog/catalog-limits';
import type { CatalogPage, CatalogQuery } from '#shared/forms/catalog/catalog-query';
import { queryCatalogItems } from '#shared/forms/catalog/catalog-query';

import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';
import { ToastService } from '../../../services/toast';
import type { SelectOption } from '../../select/select-option';
import { FormSession } from '../form-session';
import { type LoadedCatalog, loadCatalog } from './load-catalog';

const START: CatalogQuery = {
  search: '',
  category: '',
  tag: '',
  sort: 'featured',
  page: 1,
  pageSize: 6,
};

/** What somebody sees of a catalog while looking through it. */
@Injectable()
export class CatalogBrowsing {
  private readonly ipc = inject(IpcClient);
  private readonly latest = new LatestRequest();
  private readonly toasts = inject(ToastService);
  /** Where the form belongs to an app. */
  readonly appId = inject(FormSession, { optional: true })?.appId ?? signal('');

  readonly config = signal<CatalogConfig>(defaultCatalogConfig());
  readonly query = signal(START);
  readonly loading = signal(false);
  private readonly catalog = signal<LoadedCatalog>({ items: [] });
  /** Those of one page say little about the others: what was seen stays on offer. */
  private readonly seen = signal<ReadonlySet<string>>(new Set());

  readonly items = computed(() => this.catalog().items);
  readonly loadError = computed(() => this.catalog().message ?? '');
  /** The source does the searching, sorting and paging. */
  private readonly isServed = computed(() => this.config().source.mode === 'server');

  readonly results = computed((): CatalogPage => {
    const { items, total = items.length } = this.catalog();
    if (!this.isServed()) return queryCatalogItems(items, this.query());
    const size = Math.max(1, this.query().pageSize);
    const page = Math.max(1, this.query().page);
    const start = (page - 1) * size;
    return {
      items,
      total,
      page,
      pageCount: Math.max(1, Math.ceil(total / size)),
      rangeStart: total === 0 ? 0 : start + 1,
      rangeEnd: start + items.length,
    };
  });
  readonly hasFilters = computed(() => {
    const { search, category, tag } = this.query();
    return Boolean(search || category || tag);
  });

  readonly categoryOptions = computed(() =>
    offer('All categories', this.config().showCategories ? [...this.seen()] : []),
  );
  /** A source that is asked for one page knows nothing of tags. */
  readonly tagOptions = computed(() => {
    const tags = this.items().flatMap((item) => item.tags ?? []);
    return offer('All tags', this.config().showTags && !this.isServed() ? tags : [], '#');
  });
  readonly sortOptions = computed(() =>
    CATALOG_SORT_OPTIONS.filter(({ value }) => this.config().sortOptions.includes(value)),
  );
  readonly pageSizeOptions = computed(() =>
    this.config().pageSizeOptions.map((value) => ({ value, label: String(value) })),
  );

  /** Begins anew with the settings of a field. */
  open(config: CatalogConfig): Promise<void> {
    this.config.set(config);
    this.seen.set(new Set());
    this.catalog.set({ items: [] });
    this.query.set({ ...START, sort: config.defaultSort, pageSize: config.pageSize });
    return this.load();
  }

  async load(): Promise<void> {
    const isLatest = this.latest.begin();
    const { source } = untracked(this.config);
    // What is there already shows at once.
    this.loading.set(source.type !== 'inline');
    const catalog = await loadCatalog(
      this.ipc,
      source,
      untracked(this.query),
      untracked(this.appId) || undefined,
    );
    if (!isLatest()) return;
    this.loading.set(false);
    this.catalog.set(catalog);
    const categories = catalog.items.flatMap(({ category }) => category ?? []);
    this.seen.update((seen) => new Set([...seen, ...categories]));
  }

  /** The app comes from elsewhere, and wants to reach this machine or its network. */
  readonly toAllow = computed(() => this.catalog().toAllow);

  async allowAddress(url: string): Promise<void> {
    await this.toasts.orTell('That did not work', async () => {
      await this.ipc.invoke(IPC.apps.allowCatalogAddress, { appId: this.appId(), url });
      await this.load();
    });
  }

  /** Any change but that of the page begins at the first one. */
  ask(change: Partial<CatalogQuery>): void {
    const before = this.query();
    this.query.set({ ...before, page: 1, ...change });
    const hasChanged = JSON.stringify(this.query()) !== JSON.stringify(before);
    if (hasChanged && this.isServed()) void this.load();
  }

  sortBy(sort: CatalogSortId | null): void {
    if (sort) this.ask({ sort });
  }

  clearFilters(): void {
    this.ask({ search: '', category: '', tag: '' });
  }
}

/** All of them, or one; nothing when there is nothing to choose. */
function offer(all: string, values: readonly string[], mark = ''): SelectOption<string>[] {
  const distinct = [...new Set(values)].sort((one, other) => one.localeCompare(other));
  if (distinct.length < 2) return [];
  return [
    { value: '', label: all },
    ...distinct.map((value) => ({ value, label: `${mark}${value}` })),
  ];
}
