/*
 * Works out everything a pager shows from the page, size and total that its owner passes in, and
 * asks for changes through two outputs. It never stores a page or size itself: an emitted value
 * takes effect once the owner sets the input, and the computed signals then follow. Requests are
 * clamped and compared with the current value first, so the owner hears of real changes only.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, booleanAttribute, computed, input, output } from '@angular/core';

import { pageNumberList } from '../../services/page-number-list';
import { SelectComponent } from '../select/select';
import type { SelectOption } from '../select/select-option';

const optionFor = (value: number): SelectOption<number> => ({ value, label: String(value) });
const PAGE_SIZES = [15, 20, 50, 100].map(optionFor);

/** Moves through a list in pages. The list's owner holds page and size, and passes them back in. */
@Component({
  selector: 'qx-pagination',
  imports: [NgTemplateOutlet, SelectComponent],
  host: { '[class.grid]': 'gridMode()', '[class.compact]': 'compact()' },
  templateUrl: './pagination.html',
  styleUrl: './pagination.css',
})
export class PaginationComponent {
  /** From 1. The owner keeps it between 1 and the number of pages. */
  readonly page = input(1);
  readonly totalItems = input(0);
  readonly pageSize = input(15);
  readonly showSizeChanger = input(true);
  readonly pageSizeOptions = input<readonly SelectOption<number>[]>(PAGE_SIZES);
  /** For narrow places. */
  readonly compact = input(false, { transform: booleanAttribute });
  /** Sets the pager apart from the cards above it. */
  readonly gridMode = input(false, { transform: booleanAttribute });
  readonly pageChange = output<number>();
  readonly pageSizeChange = output<number>();

  /** The choices, and the owner's own size among them. */
  protected readonly sizes = computed(() => {
    const size = this.pageSize();
    const options = this.pageSizeOptions();
    if (options.some(({ value }) => value === size)) return options;
    // An owner's size of 12 gives 12, 15, 20, 50, 100. Both the spread and toSorted make new
    // arrays, so the options passed in stay as they are.
    return [...options, optionFor(size)].toSorted((one, other) => one.value - other.value);
  });
  /**
   * The random part keeps ids apart when several pagers are on one page.
   */
  protected readonly sizeLabelId = `qx-pagination-size-label-${Math.random().toString(36).slice(2, 9)}`;
  /**
   * An empty list still has one page: 0 / 15 gives 0, which is raised to 1. 95 items at 15 give
   * 6.33, so seven pages.
   */
  protected readonly totalPages = computed(() =>
    Math.max(1, Math.ceil(this.totalItems() / this.pageSize())),
  );
  protected readonly pageNumbers = computed(() =>
    pageNumberList(this.totalItems(), this.pageSize(), this.page()),
  );
  /**
   * On page 1 the previous target is 0. Targets may lie outside the range, as goto brings them
   * back.
   */
  protected readonly stepsBack = computed(() => {
    const previous = { symbol: '‹', label: 'Previous page', target: this.page() - 1 };
    return this.compact()
      ? [previous]
      : [{ symbol: '«', label: 'First page', target: 1 }, previous];
  });
  protected readonly stepsOn = computed(() => {
    const next = { symbol: '›', label: 'Next page', target: this.page() + 1 };
    const last = { symbol: '»', label: 'Last page', target: this.totalPages() };
    return this.compact() ? [next] : [next, last];
  });
  protected readonly rangeLabel = computed(() => {
    const total = this.totalItems();
    if (total === 0) return '0 items';
    // Items on earlier pages. Page 5 at 20 has 80 before it, so the label starts at 81 and ends at
    // the smaller of 100 and the total.
    const before = (this.page() - 1) * this.pageSize();
    return `${before + 1}–${Math.min(before + this.pageSize(), total)} of ${total}`;
  });

  goto(target: number): void {
    const page = Math.min(this.totalPages(), Math.max(1, target));
    // A step beyond either end is clamped to the current page and so emits nothing, which lets
    // edge buttons stay clickable without effect.
    if (page !== this.page()) this.pageChange.emit(page);
  }

  protected onPageSizeChange(size: number | null): void {
    // Null means no choice was made. The size already in use is skipped too, so an owner that
    // returns to page 1 on a new size doesn't do so for nothing.
    if (size !== null && size !== this.pageSize()) this.pageSizeChange.emit(size);
  }
}
