/*
 * Holds the list operations that the card and table views of repeating rows share. Rows are
 * derived from the field value, and a parallel list of keys gives them an identity that survives
 * moves. Operations that shift rows pass both lists through change(), then ask for the focus to be
 * set after the next render.
 */
import { Directive, computed } from '@angular/core';

import { blankRecord } from '#shared/forms/field-value';
import { FORM_LIMITS } from '#shared/forms/limits';
import { counted } from '#shared/text/counted';

import { FieldDirective, rowsOf } from '../../field-control';
import { singularLabel } from '../../values/singular-label';
import { createRowFocus, createRowKeys, newRowKey, withKeys } from './row-keys';

/** A field whose value is a list of records, all with the same members. */
@Directive()
export abstract class RowsDirective extends FieldDirective {
  private readonly focus = createRowFocus();

  protected readonly members = computed(() => this.field().itemFields ?? []);
  protected readonly rows = computed(() => rowsOf(this.value()));
  /** They stay with their rows while others come, go and move. */
  protected readonly rowKeys = createRowKeys(() => this.rows().length);
  protected readonly keyedRows = computed(() => withKeys(this.rows(), this.rowKeys()));

  protected readonly singular = computed(() => singularLabel(this.field().label));
  protected readonly count = computed(() => {
    const { length } = this.rows();
    return counted(length, 'item');
  });
  protected readonly cannotAdd = computed(
    () =>
      this.isLocked() || this.rows().length >= (this.field().maxItems ?? FORM_LIMITS.arrayItems),
  );

  protected addArrayRow(): void {
    if (this.cannotAdd()) return;
    // No key is set here: the list grows at its end, so rowKeys keeps the present keys and makes
    // one more.
    this.set([...this.rows(), blankRecord(this.members())]);
    this.focus(`[data-row="${this.rows().length - 1}"] .control`);
  }

  protected duplicateArrayRow(index: number): void {
    if (this.cannotAdd()) return;
    // A deep copy keeps nested values of the two rows apart. The copy gets a new key, so that it
    // does not share what is remembered for the original.
    const copy = structuredClone(this.rows()[index]);
    this.change(
      this.rows().toSpliced(index + 1, 0, copy),
      this.rowKeys().toSpliced(index + 1, 0, newRowKey()),
    );
    this.focus(`[data-row="${index + 1}"] .control`);
  }

  protected removeArrayRow(index: number): void {
    this.change(this.rows().toSpliced(index, 1), this.rowKeys().toSpliced(index, 1));
    // The length is read after the removal. Taking index 2 out of three rows leads to row 1;
    // taking out the last one left gives -1 and leads to the add button.
    const neighbour = Math.min(index, this.rows().length - 1);
    this.focus(neighbour < 0 ? '.add' : `[data-row="${neighbour}"] .remove`);
  }

  /**
   * The target, index + step, has to lie within the list, since toSpliced() counts a negative
   * position from the end. Moving index 0 of a, b, c by 1 first leaves b, c and then gives b, a,
   * c.
   */
  protected moveArrayRow(index: number, step: 1 | -1): void {
    const swapped = <Item>(items: readonly Item[]): Item[] => {
      const [item] = items.slice(index, index + 1);
      return item === undefined
        ? [...items]
        : items.toSpliced(index, 1).toSpliced(index + step, 0, item);
    };
    this.change(swapped(this.rows()), swapped(this.rowKeys()));
    this.focus(`[data-row="${index + step}"] .${step === 1 ? 'down' : 'up'}`);
  }

  /**
   * When the length changes, rowKeys keeps its previous keys by position. Without the keys set
   * here, removing the first of 1, 2, 3 would leave 1 and 2 instead of 2 and 3.
   */
  private change(rows: readonly unknown[], keys: readonly number[]): void {
    this.rowKeys.set(keys);
    this.set(rows);
  }
}
