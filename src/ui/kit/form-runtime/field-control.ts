import { Directive, Injectable, type Signal, computed, inject, input } from '@angular/core';

import { valueOfKey } from '#shared/forms/form-values';
import { plainText, recordOf } from '#shared/workflow/json-value';

import type { FieldSettings } from './field-settings';
import { FormSession } from './form-session';
import { type Choice, labelled } from './values/choices';

/** One value of a form as its component sees it: that of a field, or a member of a row or a group. */
export interface FieldControl {
  readonly field: FieldSettings;
  /** For the element that takes the focus, so that the label belongs to it. */
  readonly id: string;
  /** The id of the label, for what is no native field. */
  readonly labelId: string;
  /** The id of the help and the errors under the field. */
  readonly noteId: string;
  /** Where the value stands in the form, such as "people[0].name". */
  readonly path: string;
  readonly value: Signal<unknown>;
  readonly choices: Signal<readonly Choice[]>;
  readonly required: Signal<boolean>;
  /** Can be read and copied, but not changed. */
  readonly readOnly: Signal<boolean>;
  readonly disabled: Signal<boolean>;
  /** Shown under the field. */
  readonly errors: Signal<readonly string[]>;
  set(value: unknown): void;
}

/** Ids stay apart when one window shows two forms with the same fields. */
let forms = 0;

/** Makes the controls of one form. */
@Injectable()
export class FieldControls {
  private readonly session = inject(FormSession);
  private readonly prefix = `form-field-${++forms}`;

  of(field: FieldSettings): FieldControl {
    const { session } = this;
    const state = computed(() => session.stateOf(field.id));
    return {
      field,
      ...this.names(field.key),
      value: computed(() => valueOfKey(session.runValues(), field.key)),
      choices: computed(() => session.choicesOf(field), { equal: sameChoices }),
      required: computed(() => state().required),
      readOnly: computed(() => state().readOnly),
      disabled: computed(() => !state().enabled),
      errors: computed(() => this.errorsOf(field.id, undefined), { equal: sameTexts }),
      set: (value) => session.set(field.key, value),
    };
  }

  /** Of a member of the owner's value, or of one of its rows. */
  inside(owner: FieldControl, field: FieldSettings, row?: number): FieldControl {
    const record = computed(() => {
      const value = owner.value();
      return recordOf(row === undefined ? value : rowsOf(value)[row]);
    });
    const path =
      row === undefined ? `${owner.path}.${field.key}` : `${owner.path}[${row}].${field.key}`;
    const own = labelled(field.options ?? [], field);
    return {
      field,
      ...this.names(path),
      value: computed(() => valueOfKey(record(), field.key)),
      choices: computed(() => own),
      required: computed(() => field.required),
      readOnly: computed(() => owner.readOnly() || field.readOnly === true),
      disabled: owner.disabled,
      errors: computed(() => this.errorsOf(undefined, path), { equal: sameTexts }),
      set: (value) => {
        const changed = { ...record(), [field.key]: value };
        owner.set(row === undefined ? changed : rowsOf(owner.value()).with(row, changed));
      },
    };
  }

  private names(path: string) {
    const id = `${this.prefix}-${path}`;
    return { id, labelId: `${id}-label`, noteId: `${id}-note`, path };
  }

  private errorsOf(fieldId: string | undefined, path: string | undefined): string[] {
    const errors = this.session
      .validationErrors()
      .filter(
        (error) => error.path === path && (fieldId === undefined || error.fieldId === fieldId),
      );
    return [...new Set(errors.map(({ message }) => message))];
  }
}

/** The rows of a repeating field, none for anything but a list. */
export const rowsOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

const sameTexts = (some: readonly string[], others: readonly string[]): boolean =>
  some.length === others.length && some.every((text, index) => text === others[index]);

const sameChoices = (some: readonly Choice[], others: readonly Choice[]): boolean =>
  some.length === others.length &&
  some.every(({ value, label }, index) => {
    const other = others[index];
    return value === other?.value && label === other.label;
  });

/** What every component of a field is given. A subclass draws the control, and calls `set`. */
@Directive()
export abstract class FieldDirective {
  readonly control = input.required<FieldControl>();

  protected readonly field = computed(() => this.control().field);
  protected readonly value = computed(() => this.control().value());
  protected readonly text = computed(() => {
    const value = this.value();
    return typeof value === 'object' ? '' : plainText(value);
  });
  /** Nothing can be changed, for one reason or the other. */
  protected readonly isLocked = computed(
    () => this.control().disabled() || this.control().readOnly(),
  );
  protected readonly isInvalid = computed(() => this.control().errors().length > 0);

  protected set(value: unknown): void {
    this.control().set(value);
  }

  /** Takes what was typed, and shows what the rules of the form made of it. */
  protected write(element: HTMLInputElement | HTMLTextAreaElement): void {
    this.set(element.value);
    if (element.value !== this.text()) element.value = this.text();
  }
}
