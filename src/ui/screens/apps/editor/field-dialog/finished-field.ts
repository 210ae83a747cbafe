import { RUN_KEYS, normalizeFieldKey } from '#shared/forms/drafts/field-key';
import { isChoice, isContainer, isRepeating } from '#shared/forms/field-types';
import { clampInteger } from '#shared/forms/numbers';
import type { AppFormField } from '#shared/records/app';

import { completeField, freeKey, optionValueBeside } from '../fields/field-edits';
import { KINDS_OF_TYPES } from '../fields/type-kinds';

const MOST_CHARACTERS = 1_000_000;

/** What is wrong with the name of a field, or an empty text. */
export function nameMistake(
  { label, key }: Pick<AppFormField, 'label' | 'key'>,
  existingKeys: readonly string[],
): string {
  if (!label.trim()) return 'Field label is required.';
  if (!key) return 'Parameter key is required.';
  const isTaken = existingKeys.some((other) => other.toLowerCase() === key.toLowerCase());
  return isTaken ? `Key "${key}" is already in use by another field.` : '';
}

/** A key made of the label that nothing else has, empty without a label. */
export const keyFor = (label: string, existingKeys: readonly string[]): string =>
  label.trim() && freeKey(normalizeFieldKey(label), [...existingKeys, ...RUN_KEYS]);

/**
 * The field with what belongs to its type alone. What the dialog does not show stays as it was, unless
 * the type has no use for it.
 */
export function finishedField(given: AppFormField, isTopLevel: boolean): AppFormField {
  const field = structuredClone(given);
  const { type } = field;
  field.label = field.label.trim();
  field.key = field.key.trim();
  field.placeholder = field.placeholder?.trim();
  field.helpText = field.helpText?.trim();
  if (field.defaultValue === '') delete field.defaultValue;

  if (isChoice(type) || type === 'tags') cleanOptions(field);
  else {
    delete field.options;
    delete field.optionLabels;
    delete field.optionSource;
  }
  if (!KINDS_OF_TYPES.hasBounds(type)) {
    delete field.min;
    delete field.max;
  }
  if (!KINDS_OF_TYPES.isNumeric(type)) delete field.step;
  for (const limit of ['minLength', 'maxLength'] as const) {
    const length = clampInteger(field[limit], 0, MOST_CHARACTERS);
    if (length > 0) field[limit] = length;
    else delete field[limit];
  }
  if (!isContainer(type)) delete field.itemFields;
  if (!isRepeating(type)) {
    delete field.minItems;
    delete field.maxItems;
    delete field.initialItems;
    delete field.allowReorder;
    delete field.allowDuplicate;
  }
  if (isTopLevel) completeField(field);
  for (const [name, value] of Object.entries(field)) {
    if (value === undefined) Reflect.deleteProperty(field, name);
  }
  return field;
}

/** Options without any text go. One with a label alone gets a value. */
function cleanOptions(field: AppFormField): void {
  if (!field.options) return;
  const written = field.options.map((value) => value.trim());
  const options = written
    .map((value, index) => {
      const label = field.optionLabels?.[index]?.trim() ?? '';
      return { value: value || (label && optionValueBeside(label, written)), label };
    })
    .filter(({ value }) => value !== '');
  field.options = options.map(({ value }) => value);
  field.optionLabels = options.map(({ value, label }) => label || value);
}
