/*
 * Replaces a list by a message and, where there is one, a button that leads on. The state of the
 * collection picks one of three messages; in any other state nothing is drawn. A failed load is
 * tried again right here on the collection, whereas creating a record and clearing the filters are
 * passed to the parent as events.
 */
import { Component, ElementRef, computed, inject, input, output } from '@angular/core';

import type { IconName } from '../icon/icons';
import { PageStateComponent } from '../page/page-state';
import type { Collection } from './collection';

/** Stands in the place of a list that failed to load, is empty, or holds nothing that was looked for. */
@Component({
  selector: 'qx-collection-state',
  imports: [PageStateComponent],
  template: `
    @switch (list().state()) {
      @case ('error') {
        <qx-page-state
          kind="error"
          actionLabel="Try again"
          actionIcon="refresh"
          [title]="unavailable()"
          [message]="list().loadError()"
          (action)="list().refresh()"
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
          [title]="'No ' + list().options.noun + ' matches these filters'"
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
export class CollectionStateComponent<Item> {
  readonly list = input.required<Collection<Item>>();
  readonly emptyTitle = input.required<string>();
  readonly emptyMessage = input.required<string>();
  readonly emptyIcon = input<IconName>();
  /** What makes the first record. Without it there is no button. */
  readonly createLabel = input('');
  readonly create = output();
  /**
   * Left to the parent, because this button disappears once the filters are gone and the focus has
   * to move elsewhere.
   */
  readonly clearFilters = output();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /**
   * Raises only the first letter, so "saved books" becomes "Saved books unavailable".
   */
  protected readonly unavailable = computed(() => {
    const { nouns } = this.list();
    return `${nouns.charAt(0).toUpperCase()}${nouns.slice(1)} unavailable`;
  });

  /** Goes to what leads on from here. */
  focus(): void {
    // Takes the first button that is drawn at this moment. If there is none, the focus stays where
    // it was.
    this.element.querySelector('button')?.focus();
  }
}
