/*
 * Shows a number input between an optional prefix and suffix, and keeps element and field value in
 * step in both directions. Typing goes through setNumber() into the field; changes from elsewhere
 * reach the element through an effect that calls show(). Both ways read the element with typed(),
 * which decides whether a number, a text or NaN is meant. Turning the wheel over the input takes
 * its focus away, so that scrolling does not change the number.
 */
import { Component, type ElementRef, computed, effect, viewChild } from '@angular/core';

import { limitsOf } from '#shared/forms/field-limits';
import type { AppFieldType } from '#shared/forms/field-types';
import { isLongNumber } from '#shared/workflow/json-value';

import { FieldDirective } from '../../field-control';

interface Kind {
  readonly placeholder?: string;
  readonly step?: number | 'any';
  readonly prefix?: string;
  readonly suffix?: string;
}

/**
 * These are fallbacks: a placeholder or step of the field itself goes first. A type without an
 * entry gets no unit and no step from here.
 */
const KINDS: Partial<Record<AppFieldType, Kind>> = {
  decimal: { placeholder: '0.00', step: 0.01 },
  currency: { placeholder: '0.00', step: 0.01, prefix: 'SAR' },
  percentage: { placeholder: '0', step: 0.01, suffix: '%' },
  year: { placeholder: 'YYYY' },
};

/** A number, with its unit. */
@Component({
  selector: 'qx-number-field',
  template: `
    @let item = field();
    @if (kind().prefix) {
      <span class="unit">{{ kind().prefix }}</span>
    }
    <input
      #number
      type="number"
      class="qx-input"
      [id]="control().id"
      [placeholder]="item.placeholder || (kind().placeholder ?? '')"
      [attr.min]="limits().min"
      [attr.max]="limits().max"
      [attr.step]="item.step ?? kind().step"
      [attr.aria-required]="control().required() || null"
      [attr.aria-invalid]="isInvalid() || null"
      [attr.aria-describedby]="control().noteId"
      [disabled]="control().disabled()"
      [readOnly]="control().readOnly()"
      (input)="setNumber()"
      (wheel)="number.blur()"
    />
    @if (kind().suffix) {
      <span class="unit">{{ kind().suffix }}</span>
    }
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--qx-space-2);
      align-items: center;
    }

    .unit {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
    }

    /* The arrow keys do the same. */
    ::-webkit-inner-spin-button {
      display: none;
    }

    input {
      font-variant-numeric: tabular-nums;
    }
  `,
})
export class NumberFieldComponent extends FieldDirective {
  private readonly element = viewChild.required<ElementRef<HTMLInputElement>>('number');
  protected readonly kind = computed(() => KINDS[this.field().type] ?? {});
  protected readonly limits = computed(() => limitsOf(this.field()));

  constructor() {
    super();
    effect(() => this.show());
  }

  /**
   * The effect runs again only when a signal it has read changes. The direct call to show() also
   * covers input after which text() is the same as before.
   */
  protected setNumber(): void {
    this.set(this.typed());
    this.show();
  }

  /** What is half typed, such as "-" or "5e", is no number yet and stays as it is. */
  private show(): void {
    // Comparing what typed() makes of the input, not its raw characters, spares the person typing:
    // 1.50 is read as 1.5, so with a text() of 1.5 the trailing zero stays.
    const { nativeElement } = this.element();
    if (String(this.typed()) !== this.text()) nativeElement.value = this.text();
  }

  /**
   * A year stays text, and so does an emptied input, whose valueAsNumber is NaN but whose value is
   * an empty string. Numbers that isLongNumber() picks out stay text too, since valueAsNumber
   * would turn 9007199254740993 into 9007199254740992.
   */
  private typed(): number | string {
    const { value, valueAsNumber, validity } = this.element().nativeElement;
    if (validity.badInput) return Number.NaN;
    const isText = this.field().type === 'year' || Number.isNaN(valueAsNumber);
    return isText || isLongNumber(value) ? value : valueAsNumber;
  }
}
