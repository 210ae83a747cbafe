import { Component, computed, input, output } from '@angular/core';

import type { IconName } from '../icon/icons';
import { PageStateComponent } from './page-state';
import type { ViewState } from './view-state';

/** Stands in the place of a list that failed to load, is empty, or holds nothing that was looked for. */
@Component({
  selector: 'qx-collection-state',
  imports: [PageStateComponent],
  template: `
    @switch (state()) {
      @case ('error') {
        <qx-page-state
          kind="error"
          actionLabel="Try again"
          actionIcon="refresh"
          [title]="unavailable()"
          [message]="error()"
          (action)="retry.emit()"
        />
      }
      @case ('empty') {
        <qx-page-state
          kind="empty"
          actionIcon="plus"
          [icon]="emptyIcon()"
          [title]="emptyTitle()"
          [message]="emptyMessage()"
          [actionLabel]="createLabel()"
          (action)="create.emit()"
        />
      }
      @case ('filtered-empty') {
        <qx-page-state
          kind="empty"
          icon="search"
          message="Search for another name, or widen the filters."
          actionLabel="Clear filters"
          [title]="'No ' + noun() + ' matches these filters'"
          (action)="clearFilters.emit()"
        />
      }
    }
  `,
  styles: `
    :host {
      display: flex;
      flex: 1;
      flex-direction: column;
    }

    qx-page-state {
      flex: 1;
    }
  `,
})
export class CollectionStateComponent {
  readonly state = input.required<ViewState>();
  /** One of the records: "workflow". */
  readonly noun = input.required<string>();
  /** Why the list could not be loaded. */
  readonly error = input('');
  readonly emptyTitle = input.required<string>();
  readonly emptyMessage = input.required<string>();
  readonly emptyIcon = input<IconName>();
  /** What makes the first record. Without it there is no button. */
  readonly createLabel = input('');
  readonly retry = output();
  readonly create = output();
  readonly clearFilters = output();

  protected readonly unavailable = computed(
    () => `${this.noun().charAt(0).toUpperCase()}${this.noun().slice(1)}s unavailable`,
  );
}
