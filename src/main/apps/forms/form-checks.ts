/*
 * Decides whether a form may be stored, for forms typed by a person and for those drafted by a
 * model. The form is first brought to its current shape, then checked for simple mistakes, then
 * for parts that contradict each other. Either check throws an error whose message is meant to be
 * shown, and a form that passes comes back migrated.
 */
import type { NestedFormField } from '#shared/forms/field';
import { isChoice } from '#shared/forms/field-types';
import { inspectFormHealth } from '#shared/forms/health/inspect-form';
import { type CurrentForm, migrateFormSchema } from '#shared/forms/migrate';
import type { AppFormField, FormLayout } from '#shared/records/app';

/** Errors that a refusal tells in full. */
const MAX_TOLD_ERRORS = 5;

export interface CheckedForm {
  readonly name: string;
  readonly fields: readonly AppFormField[];
  readonly layout?: FormLayout | null | undefined;
}

/** The form in its current shape. Fails for one that may not be stored. */
export function checkedForm({ name, fields, layout }: CheckedForm): CurrentForm {
  // Migration comes first so that both checks see one shape, whatever age the form has. The simple
  // check runs before the health check, so a missing key is told by itself and not among its
  // consequences.
  const form = migrateFormSchema(fields, layout);
  validateFormInput({ ...form, name });
  assertHealthyForm(form);
  return form;
}

/** Fails with the first fault that a person makes while writing a form. */
function validateFormInput({ name, fields, layout }: CheckedForm): void {
  const refuseIf = (isFault: boolean, message: string) => {
    if (isFault) throw new Error(message);
  };
  refuseIf(!name.trim(), 'Form name is required.');
  const color = layout?.accentColor?.trim();
  refuseIf(
    Boolean(color) && !/^#[\da-f]{6}$/i.test(color ?? ''),
    'Form accent colour must be a 6-digit hex value, for example #16a34a.',
  );
  const sections = new Set(layout?.sections.map(({ id }) => id));
  // Keys are compared trimmed but with their case: "price " repeats "price", while "Price" does
  // not.
  const keys = new Set<string>();
  fields.forEach((field, index) => {
    const { label, section, itemFields = [] } = field;
    const key = field.key.trim();
    refuseIf(!key, `Field ${index + 1} needs a key.`);
    refuseIf(keys.has(key), `Field key "${key}" is duplicated. Field keys must be unique.`);
    keys.add(key);
    // Options are demanded only where they are static, which is also assumed when no source is
    // given. Choices filled at run time may have none.
    refuseIf(
      isChoice(field.type) &&
        !hasOption(field) &&
        (field.optionSource?.type ?? 'static') === 'static',
      `"${label}" needs at least one option.`,
    );
    refuseIf(
      Boolean(section) && !sections.has(section ?? ''),
      `"${label}" is assigned to a section that no longer exists.`,
    );
    // A new set for each field, so two lists may both have a column `amount`.
    const columns = new Set<string>();
    for (const column of itemFields) {
      const columnKey = column.key.trim();
      refuseIf(!columnKey, `"${label}" has a column without a key.`);
      refuseIf(columns.has(columnKey), `"${label}" has duplicate column key "${columnKey}".`);
      columns.add(columnKey);
      refuseIf(
        ['radio', 'select', 'multiselect'].includes(column.type) && !hasOption(column),
        `"${label}" column "${column.label}" needs at least one option.`,
      );
    }
  });
}

/**
 * Blank entries do not count: `[' ']` has no option, `['', 'a']` has one.
 */
const hasOption = ({ options }: AppFormField | NestedFormField): boolean =>
  Boolean(options?.some((option) => option.trim()));

/** Fails while a form has parts that cannot work together. */
function assertHealthyForm({ fields, layout }: CurrentForm): void {
  const errors = inspectFormHealth(fields, layout).filter(({ severity }) => severity === 'error');
  if (errors.length === 0) return;
  // With seven errors, five are told in full and the last sentence counts the other two.
  const told = errors.slice(0, MAX_TOLD_ERRORS).map(({ message }) => message);
  const others = errors.length - told.length;
  if (others > 0) told.push(`${others} additional problem(s) need attention.`);
  throw new Error(
    `The form cannot be saved until its configuration is repaired. ${told.join(' ')}`,
  );
}
