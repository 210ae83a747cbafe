/*
 * Adds folding, summaries and error counts to the rows that RowsDirective manages. Folded rows are
 * remembered by key, not by index, so a row stays folded when it moves. Paths built by pathOf()
 * link the rows to the session, both to count their errors and to unfold the row that holds the
 * field being sought.
 */
import { Component, effect, inject, signal, untracked } from '@angular/core';

import { firstValue, reviewText } from '#shared/forms/field-value';
import { isEmptyValue, valueOfKey } from '#shared/forms/form-values';
import { recordOf } from '#shared/workflow/json-value';

import { IconComponent } from '../../../icon/icon';
import { IconButtonComponent } from '../../../icon/icon-button';
import { FormFieldComponent } from '../../form-field';
import { FormSession } from '../../form-session';
import { RowsDirective } from './rows-directive';
import { RowsHeaderComponent } from './rows-header';

/** Rows as cards, which fold. */
@Component({
  selector: 'qx-array-field',
  imports: [FormFieldComponent, IconButtonComponent, IconComponent, RowsHeaderComponent],
  host: { role: 'group', '[attr.aria-labelledby]': 'control().labelId' },
  templateUrl: './array-field.html',
  styleUrl: './array-field.css',
})
export class ArrayFieldComponent extends RowsDirective {
  private readonly session = inject(FormSession);
  /** By the keys of the rows. */
  private readonly collapsed = signal<ReadonlySet<number>>(new Set());

  constructor() {
    super();
    // Whoever is led to a mistake sees it, also in a row that is folded.
    effect(() => {
      // Only the sought path may trigger this. If the fold state were tracked too, folding that
      // row by hand would run the effect again and open it at once.
      const path = this.session.sought()?.path ?? '';
      untracked(() => {
        const index = this.rows().findIndex((_, row) => path.startsWith(this.pathOf(row)));
        if (index !== -1 && this.isCollapsed(index)) this.toggleArrayRow(index);
      });
    });
  }

  protected isCollapsed(index: number): boolean {
    // Keys start at 1, so 0 stands for an index without a row.
    return this.collapsed().has(this.rowKeys()[index] ?? 0);
  }

  protected toggleArrayRow(index: number): void {
    const key = this.rowKeys()[index] ?? 0;
    // A new set is needed because the signal compares by identity. The key of a removed row may
    // stay behind, but newRowKey() never hands it out again.
    this.collapsed.update((keys) => {
      const others = new Set(keys);
      return others.delete(key) ? others : others.add(key);
    });
  }

  /** What tells the row from its neighbours. */
  protected arrayRowSummary(row: unknown): string {
    // Booleans, empty values and values still equal to the member's first value are passed over.
    // The cut to three comes after that, so blank members use up no place.
    const shown = this.members().flatMap((member) => {
      const value = valueOfKey(recordOf(row), member.key);
      const tellsNothing =
        isEmptyValue(value) || typeof value === 'boolean' || value === firstValue(member);
      return tellsNothing ? [] : reviewText(member, value);
    });
    return shown.slice(0, 3).join(' · ');
  }

  protected arrayRowErrorCount(index: number): number {
    const path = this.pathOf(index);
    return this.session.validationErrors().filter((error) => error.path?.startsWith(path)).length;
  }

  /**
   * The closing dot matches only what lies inside the row: items[1].name belongs to row 1, while
   * an error on items[1] itself is not counted.
   */
  private pathOf(index: number): string {
    return `${this.control().path}[${index}].`;
  }
}
