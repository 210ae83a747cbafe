/*
 * Lets the user search or browse the types of step and closes the dialog with the type that was
 * picked. The search term and the filter are the state; the matches and the groups to show are
 * computed from them, so neither has to be kept in step by hand. The arrow keys work on the
 * buttons as rendered, read from the DOM at each key press, and so follow whatever is shown at
 * that moment.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, type ElementRef, inject, signal, viewChild } from '@angular/core';

import type { StepType } from '#shared/step-types';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SearchFieldComponent } from '../../../kit/small/search-field';
import { ADDABLE_STEP_TYPES } from './step-catalog';
import { ADDABLE_GROUPS, findSteps, type StepFilter } from './step-search';
import { StepTypeCardComponent } from './step-type-card';

export interface StepPickerData {
  /** Says where the step will go: "to append". */
  readonly context?: string;
}

/** Offers the types of step. Closes with the chosen one, or with nothing. */
@Component({
  selector: 'qx-step-picker-dialog',
  imports: [IconButtonComponent, SearchFieldComponent, StepTypeCardComponent],
  host: { class: 'qx-dialog qx-dialog-large' },
  templateUrl: './step-picker-dialog.html',
  styleUrl: './step-picker-dialog.css',
})
export class StepPickerDialogComponent {
  protected readonly data = inject<StepPickerData | null>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<StepType>>(DialogRef);
  private readonly search = viewChild.required(SearchFieldComponent);
  private readonly body = viewChild.required<ElementRef<HTMLElement>>('body');

  protected readonly filters: readonly {
    readonly id: StepFilter;
    readonly label: string;
    readonly description: string;
    readonly count: number;
  }[] = [
    {
      id: 'all',
      label: 'All',
      description: 'All step types',
      count: ADDABLE_STEP_TYPES.length,
    },
    ...ADDABLE_GROUPS.map((group) => ({ ...group, count: group.steps.length })),
  ];

  protected readonly term = signal('');
  protected readonly filter = signal<StepFilter>('all');
  protected readonly isSearching = computed(() => this.term().trim() !== '');
  protected readonly found = computed(() => findSteps(this.term(), this.filter()));
  protected readonly groups = computed(() =>
    ADDABLE_GROUPS.filter(({ id }) => this.filter() === 'all' || this.filter() === id),
  );

  protected pickFirst(event: Event): void {
    // The focus returns to the button that opened this, which the key would press again.
    event.preventDefault();
    // The matches come ranked, best first. A blank term finds nothing, and the dialog then stays
    // open.
    const [first] = this.found();
    if (first) this.dialog.close(first.type);
  }

  /** The arrows walk the cards as they lie there, and lead back to the search above them. */
  protected walk(event: KeyboardEvent): void {
    const cards = [...this.body().nativeElement.querySelectorAll('button')];
    const at = cards.findIndex((card) => card === document.activeElement);
    // Outside the cards, at is -1 and ArrowDown alone goes on, so the other arrows still move the
    // cursor in the search field. On a card, keys such as Enter are left to the button.
    if (at < 0 ? event.key !== 'ArrowDown' : !event.key.startsWith('Arrow')) return;
    event.preventDefault();
    // Cards with the same left edge form a column. With six cards in two columns, ArrowDown on
    // index 2 skips 3, which lies in the other column, and lands on 4.
    const isBelow = (card: HTMLElement) => card.offsetLeft === cards[at]?.offsetLeft;
    const next = {
      ArrowDown: () => cards.slice(at + 1).find((card) => at < 0 || isBelow(card)),
      // Looks backwards for the nearest card above in the same column; the top card has none, so
      // the search field gets the focus.
      ArrowUp: () => cards.slice(0, at).findLast(isBelow) ?? this.search(),
      // Before the first card and after the last there is no element, so the focus stays where it
      // is.
      ArrowLeft: () => cards[at - 1],
      ArrowRight: () => cards[at + 1],
    }[event.key];
    next?.()?.focus();
  }
}
