/*
 * Shows pairs of name and value as rows and emits each edit as a function on the list of pairs.
 * The rows are computed from the value input and no copy is kept, so the parent has to apply the
 * function to the pairs of that same input and pass the result back, as editPairs in the HTTP
 * editor does. Rows are told apart by position alone, so empty and repeated names can stand side
 * by side while the user types.
 */
import { Component, computed, input, output } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import type { Change } from '../../editing/workflow-editing';
import { type VariableGroup, appendReference } from '../../variables/variable-group';
import { VariablePickerComponent } from '../../variables/variable-picker';
import { injectRowFocus } from '../row-focus';
import { type Pair, pairsOf } from './pairs';

/** Edits names with their values, such as headers. */
@Component({
  selector: 'qx-pair-list',
  imports: [IconButtonComponent, IconComponent, VariablePickerComponent],
  host: { role: 'group', '[attr.aria-label]': 'heading()' },
  template: `
    <header>
      <span class="qx-label">{{ heading() }}</span>
      <button type="button" class="add qx-button qx-button-ghost qx-button-small" (click)="add()">
        <qx-icon name="plus" [size]="12" />Add
      </button>
    </header>
    <ul>
      @for (pair of pairs(); track $index) {
        <li class="pair">
          <input
            #key
            class="qx-input"
            [attr.aria-label]="heading() + ': name ' + ($index + 1)"
            [placeholder]="keyPlaceholder()"
            [value]="pair.key"
            (input)="set($index, { key: key.value })"
          />
          <input
            #value
            class="qx-input qx-mono"
            [attr.aria-label]="heading() + ': value ' + ($index + 1)"
            [placeholder]="valuePlaceholder()"
            [value]="pair.value"
            (input)="set($index, { value: value.value })"
          />
          <qx-variable-picker compact [groups]="varsAll()" (pick)="append($index, $event)" />
          <button qxIconButton="trash" label="Remove" small (click)="remove($index)"></button>
        </li>
      } @empty {
        <li class="qx-hint">{{ emptyText() }}</li>
      }
    </ul>
  `,
  styleUrl: './pair-list.css',
})
export class PairListComponent {
  readonly heading = input.required<string>();
  /** The step's input that holds the pairs, in whatever form. */
  readonly value = input<unknown>();
  readonly keyPlaceholder = input('key');
  readonly valuePlaceholder = input('');
  readonly emptyText = input('');
  readonly varsAll = input<readonly VariableGroup[]>([]);
  readonly changed = output<Change<Pair[]>>();

  private readonly focusRow = injectRowFocus();
  /**
   * Anything but a list or an object gives no pairs, and the hint with emptyText is shown.
   */
  protected readonly pairs = computed(() => pairsOf(this.value()));

  protected add(): void {
    this.changed.emit((pairs) => pairs.push({ key: '', value: '' }));
    // The new row is the last of a list whose length counts when the change is applied, so no
    // exact index is given.
    this.focusRow(Infinity);
  }

  protected set(index: number, change: Partial<Pair>): void {
    // Overwrites just the field that was typed in. If the row is gone by then, the assignment
    // lands on a throwaway object and the list stays as it was.
    this.changed.emit((pairs) => Object.assign(pairs[index] ?? {}, change));
  }

  protected append(index: number, reference: string): void {
    // Appends to the value found when the change is applied, so text typed just before is kept:
    // "2" becomes "2 {{ today }}".
    this.changed.emit((pairs) => {
      const pair = pairs[index];
      if (pair) pair.value = appendReference(pair.value, reference);
    });
  }

  protected remove(index: number): void {
    this.changed.emit((pairs) => pairs.splice(index, 1));
    // After the removal this index belongs to the row that followed, if there was one.
    this.focusRow(index);
  }
}
