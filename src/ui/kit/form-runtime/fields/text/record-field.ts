/*
 * Edits a record of a few fixed members, such as a name, an address or a span, with one input for
 * each. The field's type picks the members, and for spans also the kind of moment input that
 * replaces the plain one. Values are read by key from the field's record, and setMember() writes a
 * changed one back as part of a whole new record.
 */
import { Component, computed } from '@angular/core';

import type { AppFieldType } from '#shared/forms/field-types';
import { valueOfKey } from '#shared/forms/form-values';
import { plainText, recordOf } from '#shared/workflow/json-value';

import { FieldDirective } from '../../field-control';
import { MomentInputComponent } from '../measure/moment-input';

/**
 * The key is the name under which the member's value is stored, so changing one cuts it off from
 * records already filled in. A wide member takes a full row of the grid.
 */
type Member = readonly [key: string, label: string, place?: 'wide'];

const ENDS: readonly Member[] = [
  ['start', 'Start'],
  ['end', 'End'],
];

const MEMBERS: Partial<Record<AppFieldType, readonly Member[]>> = {
  name: [
    ['first', 'First name'],
    ['last', 'Last name'],
  ],
  address: [
    ['line1', 'Street and number', 'wide'],
    ['city', 'City'],
    ['region', 'State or region'],
    ['postalCode', 'Postal code'],
    ['country', 'Country'],
  ],
  'key-value': [
    ['key', 'Key'],
    ['value', 'Value'],
  ],
  'date-range': ENDS,
  'time-range': ENDS,
};

/**
 * A type listed here needs an entry in MEMBERS as well, since this only chooses the input for
 * members that are drawn.
 */
const MOMENTS: Partial<Record<AppFieldType, 'date' | 'time'>> = {
  'date-range': 'date',
  'time-range': 'time',
};

/** A few texts, days or times that belong together. */
@Component({
  selector: 'qx-record-field',
  imports: [MomentInputComponent],
  template: `
    @for (member of members(); track member[0]) {
      <label [class.wide]="member[2]">
        <span class="qx-hint">{{ member[1] }}</span>
        @if (moment(); as type) {
          <qx-moment-input
            [type]="type"
            [ariaLabel]="member[1]"
            [required]="control().required()"
            [invalid]="isInvalid()"
            [disabled]="control().disabled()"
            [readOnly]="control().readOnly()"
            [value]="memberOf(member[0])"
            (valueChange)="setMember(member[0], $event)"
          />
        } @else {
          <input
            #line
            class="qx-input"
            autocomplete="off"
            [attr.aria-required]="control().required() || null"
            [attr.aria-invalid]="isInvalid() || null"
            [disabled]="control().disabled()"
            [readOnly]="control().readOnly()"
            [value]="textOf(member[0])"
            (input)="setMember(member[0], line.value)"
          />
        }
      </label>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(9rem, 100%), 1fr));
      gap: var(--qx-space-2) var(--qx-space-3);
    }

    label {
      display: grid;
      gap: 0.25rem;
    }

    .wide {
      grid-column: 1 / -1;
    }
  `,
})
export class RecordFieldComponent extends FieldDirective {
  protected readonly members = computed(() => MEMBERS[this.field().type] ?? []);

  /** What both ends of a span are. */
  protected readonly moment = computed(() => MOMENTS[this.field().type]);

  /**
   * The value is passed on raw, so that NaN for a half-typed day gets back to the moment input,
   * which then leaves the typed parts alone. Plain inputs use textOf() instead.
   */
  protected memberOf(key: string): unknown {
    return valueOfKey(recordOf(this.value()), key);
  }

  protected textOf(key: string): string {
    return plainText(this.memberOf(key));
  }

  /**
   * Copying the record first keeps the other members, also those that are not drawn: setting end
   * on a record with only start gives one with both. An existing member of the same key is
   * replaced.
   */
  protected setMember(key: string, value: unknown): void {
    this.set({ ...recordOf(this.value()), [key]: value });
  }
}
