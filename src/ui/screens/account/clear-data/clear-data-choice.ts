/*
 * Holds the state behind clearing data: the ticked categories, the row counts per category and the
 * failures of the last attempt. Counts are fetched once on creation and again after a clearing
 * that failed in part. The ticked ids are the source for the selection, the totals and the request
 * that is sent. A clearing yields its report only on full success, so a caller can take undefined
 * as "not finished".
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import {
  CLEAR_CATEGORY_IDS,
  type ClearCategoryId,
  type ClearingReport,
} from '#shared/channels/user-data';
import { CLEAR_CATEGORIES } from '#shared/records/clear-category';

import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';

/**
 * Joins each id with its descriptive record once, in the order of the id list.
 */
const CATEGORIES = CLEAR_CATEGORY_IDS.map((id) => ({ id, ...CLEAR_CATEGORIES[id] }));

/** "1 item", "2 items", "2 categories" */
export const countOf = (count: number, one: string, several = `${one}s`): string =>
  `${count.toLocaleString('en-US')} ${count === 1 ? one : several}`;

/** What the user wants to clear, how much that is, and the clearing itself. */
@Injectable()
export class ClearDataChoice {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  /**
   * Stays empty until the summary arrives, and a failed summary leaves the previous counts in
   * place.
   */
  private readonly counts = signal<Readonly<Record<string, number>>>({});
  /** In the order in which they were ticked. */
  private readonly chosen = signal<readonly ClearCategoryId[]>([]);
  /**
   * Writable signals stay private; the class hands out read-only views of them.
   */
  private readonly state = {
    counting: signal(true),
    clearing: signal(false),
    failures: signal<readonly string[]>([]),
  };

  readonly categories = CATEGORIES;
  readonly counting = this.state.counting.asReadonly();
  readonly clearing = this.state.clearing.asReadonly();
  /** What the last clearing left. */
  readonly failures = this.state.failures.asReadonly();
  /**
   * Filtering the full list gives display order, whatever order the user ticked in.
   */
  readonly selected = computed(() => CATEGORIES.filter(({ id }) => this.has(id)));
  /**
   * Comparing lengths is enough because `toggle` never adds an id twice.
   */
  readonly all = computed(() => this.chosen().length === CATEGORIES.length);
  /**
   * Unknown counts add 0, so counts of 5 and unknown give 5, and the total can be lower than what
   * is really there.
   */
  readonly items = computed(() =>
    this.chosen().reduce((sum, id) => sum + (this.countOf(id) ?? 0), 0),
  );

  constructor() {
    // `count` swallows its own errors, so this chain does not reject and the counting flag ends
    // either way.
    void this.count().finally(() => this.state.counting.set(false));
  }

  has(id: ClearCategoryId): boolean {
    return this.chosen().includes(id);
  }

  /** Undefined where it is not known. */
  countOf(id: ClearCategoryId): number | undefined {
    // Read as unknown because an id may have no entry at runtime, although the record type
    // promises a number.
    const count: unknown = this.counts()[id];
    return typeof count === 'number' ? count : undefined;
  }

  toggle(id: ClearCategoryId): void {
    this.chosen.update((ids) =>
      ids.includes(id) ? ids.filter((one) => one !== id) : [...ids, id],
    );
  }

  toggleAll(): void {
    // A partial selection becomes a full one; only a full selection is emptied.
    this.chosen.set(this.all() ? [] : CLEAR_CATEGORY_IDS);
  }

  forgetFailures(): void {
    this.state.failures.set([]);
  }

  /** Resolves with the report when all of it is gone. Tells the user either way. */
  async clear(): Promise<ClearingReport | undefined> {
    // A second call during a running clearing is dropped.
    if (this.clearing()) return undefined;
    return this.toasts.once(this.state.clearing, 'Could not clear your data', async () => {
      const report = await this.ipc.invoke(IPC.userData.clear, { categories: [...this.chosen()] });
      // The first failure alone goes into the toast; the whole list is kept in `failures`.
      const [failure] = report.failures;
      if (failure) {
        this.state.failures.set(report.failures);
        // Part of the data may be gone by now, so the counts are read again before the user is
        // told.
        await this.count();
        this.toasts.error('Some data could not be cleared', failure);
        return undefined;
      }
      // Adds up the rows of all kinds: 3 and 4 rows over two cleared categories read "7 items
      // removed from 2 categories."
      const removed = Object.values(report.removedRows).reduce((sum, rows) => sum + rows, 0);
      // The bare name is the module's wording function, not the method of the same name, which
      // looks up a count.
      const kinds = countOf(report.cleared.length, 'category', 'categories');
      this.toasts.success(
        'Orvane data cleared',
        `${countOf(removed, 'item')} removed from ${kinds}.`,
      );
      return report;
    });
  }

  private async count(): Promise<void> {
    try {
      this.counts.set((await this.ipc.invoke(IPC.userData.summary)) ?? {});
    } catch {
      // Choosing and clearing work without the numbers.
    }
  }
}
