/*
 * Shows four pagers that share one page signal and one size signal, so moving in one moves the
 * others. It plays the owner's part: it takes the events, stores the values and passes them back
 * in. A new size also returns to page 1, since the old page may no longer exist.
 */
import { Component, signal } from '@angular/core';

import { PaginationComponent } from './pagination';

/** The pager in its layouts, for the page that shows the kit. */
@Component({
  selector: 'qx-pagination-section',
  imports: [PaginationComponent],
  template: `
    @for (layout of layouts; track $index) {
      <qx-pagination
        [page]="layout.total === 0 ? 1 : page()"
        [pageSize]="size()"
        [totalItems]="layout.total ?? 1234"
        [gridMode]="layout.gridMode ?? false"
        [compact]="layout.compact ?? false"
        (pageChange)="page.set($event)"
        (pageSizeChange)="size.set($event); page.set(1)"
      />
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-4);
    }
  `,
})
export class PaginationSectionComponent {
  protected readonly page = signal(5);
  protected readonly size = signal(15);
  /**
   * The total of 0 has only one page, so the template gives it page 1 instead of the shared one.
   */
  protected readonly layouts: readonly {
    readonly total?: number;
    readonly gridMode?: boolean;
    readonly compact?: boolean;
  }[] = [{}, { gridMode: true }, { compact: true }, { total: 0 }];
}
