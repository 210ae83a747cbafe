import { Component, booleanAttribute, input } from '@angular/core';

import { IconComponent } from '../icon/icon';
import type { Collection } from './collection';

/** Reads a list anew. Its icon says it alone where the header of the page has no room. */
@Component({
  selector: 'qx-refresh-button',
  imports: [IconComponent],
  host: { '[class.crowded]': 'crowded()' },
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

    @container page (width < 70rem) {
      :host(.crowded) button {
        min-width: 0;
      }

      :host(.crowded) span {
        display: none;
      }
    }
  `,
})
export class RefreshButtonComponent<Item> {
  /** Until the list is there, the button does nothing. */
  readonly list = input.required<Collection<Item> | undefined>();
  /** The header has many buttons. */
  readonly crowded = input(false, { transform: booleanAttribute });

  protected refresh(): void {
    if (!this.list()?.isBusy()) void this.list()?.refresh();
  }
}
