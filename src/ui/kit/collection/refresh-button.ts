import { Component, input } from '@angular/core';

import { IconComponent } from '../icon/icon';
import type { Collection } from './collection';

/** Reads a list anew. Its icon says it alone where the header of the page has no room. */
@Component({
  selector: 'qx-refresh-button',
  imports: [IconComponent],
  template: `
    @let isRefreshing = list()?.refreshing();
    <button
      type="button"
      class="qx-button"
      [attr.aria-label]="(isRefreshing ? 'Refreshing ' : 'Refresh ') + (list()?.nouns ?? '')"
      [attr.aria-disabled]="!list() || list()?.isBusy()"
      (click)="refresh()"
    >
      <qx-icon name="refresh" [size]="15" [class.qx-spin]="isRefreshing" />
      <span>{{ isRefreshing ? 'Refreshing' : 'Refresh' }}</span>
    </button>
  `,
  styles: `
    :host {
      display: contents;
    }

    button {
      min-width: 6.75rem;
    }

    @container page (width < 46rem) {
      button {
        min-width: 0;
      }

      span {
        display: none;
      }
    }
  `,
})
export class RefreshButtonComponent<Item> {
  /** Until the list is there, the button does nothing. */
  readonly list = input.required<Collection<Item> | undefined>();

  protected refresh(): void {
    if (!this.list()?.isBusy()) void this.list()?.refresh();
  }
}
