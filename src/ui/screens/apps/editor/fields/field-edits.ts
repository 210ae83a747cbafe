import { normalizeFieldKey } from '#shared/forms/drafts/field-key';
import type { AppFieldType } from '#shared/forms/field-types';
import { fieldTypeFacts, isChoice, isContainer, isRepeating } from '#shared/forms/field-types';
import type { NestedFormField } from '#shared/forms/field';
import type { AppFormField } from '#shared/records/app';

const newId = (): string => crypto.randomUUID();

/** The key, or one like it that no other field has, in whatever case. */
export function freeKey(key: string, taken: readonly string[]): string {
  const others = new Set(taken.map((each) => each.toLowerCase()));
  let free = key;
  for (let number = 2; others.has(free.toLowerCase()); number++) free = key + number;
  return free;
}

/** A field like another one. No calculation fills the copy, so the user does. */
export function copiedField<Field extends AppFormField | NestedFormField>(
  field: Field,
  key: string,
): Field {
  const copy = { ...field, id: newId(), key };
  if ('calculationId' in copy && copy.calculationId) {
    delete copy.calculationId;
    delete copy.readOnly;
  }
  return copy;
}

/** Adds a copy behind the field, with the same settings and a key of its own. */
export function duplicateField(fields: (AppFormField | NestedFormField)[], id: string): string {
  const index = fields.findIndex((field) => field.id === id);
  const field = fields[index];
  if (!field) return '';
  const keys = fields.map(({ key }) => key);
  const copy = copiedField(field, freeKey(normalizeFieldKey(`${field.key} copy`), keys));
  fields.splice(index + 1, 0, { ...copy, label: `${field.label} (Copy)` });
  return copy.id;
}

export const SAMPLE_OPTIONS = {
  options: ['option_1', 'option_2'],
  labels: ['Option 1', 'Option 2'],
};

/** The field gets what the new type can't do without, and loses a first value that it can't hold. */
export function changeFieldType(field: AppFormField, type: AppFieldType): void {
  const before = fieldTypeFacts(field.type);
  const after = fieldTypeFacts(type);
  field.type = type;
  if (before.family !== after.family || before.first !== after.first) delete field.defaultValue;
  completeField(field);
}

/** What people may do with the rows of a new list. */
export const NEW_LIST = { allowReorder: true, allowDuplicate: true };

/** A choice needs something to choose, unless it takes that from elsewhere; a list needs columns. */
export function completeField(field: AppFormField): void {
  const { type, options = [], optionSource, itemFields = [] } = field;
  const isFixed = !optionSource || optionSource.type === 'static';
  if (isChoice(type) && isFixed && options.length === 0) {
    field.options = [...SAMPLE_OPTIONS.options];
    field.optionLabels = [...SAMPLE_OPTIONS.labels];
  }
  if (isContainer(type) && itemFields.length === 0) field.itemFields = [firstMember()];
  if (isRepeating(type)) Object.assign(field, { ...NEW_LIST, ...field });
}

const firstMember = (): NestedFormField => ({
  id: `item-${newId()}`,
  key: 'value',
  label: 'Value',
  type: 'text',
  required: false,
  width: 'full',
  validation: [],
});

/** The next free "option_3" with its label. */
export function addOption(field: AppFormField | NestedFormField): void {
  const values = [...(field.options ?? [])];
  let number = values.length + 1;
  while (values.includes(`option_${number}`)) number++;
  const labels = labelsOf(field);
  field.options = [...values, `option_${number}`];
  field.optionLabels = [...labels, `Option ${number}`];
}

/** A label for each value: an option without one is called by its value. */
export const labelsOf = ({
  options = [],
  optionLabels = [],
}: Pick<AppFormField, 'options' | 'optionLabels'>): string[] =>
  options.map((value, index) => optionLabels[index] ?? value);

/** What an option is stored as: the label itself where it is a time, or its short form is taken. */
export function optionValueBeside(label: string, taken: readonly string[]): string {
  const made = (!TIME.test(label) && optionValue(label)) || 'option';
  return TIME.test(label) || taken.includes(made) ? label.trim() : made;
}

/** A time such as 9:00 or 10:30, wherever it stands. */
const TIME = /\b\d{1,2}:[0-5]\d\b/;

/** "Paid hosting" is stored as "paid_hosting". Empty when there is nothing to make it of. */
export const optionValue = (label: string): string =>
  label
    .trim()
    .toLocaleLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '_')
    .replace(/^_+|_+$/g, '');
