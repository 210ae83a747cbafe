/*
 * Turns the JSON schema that a server sends into a flat list of form fields, and the user's
 * answers back into the values the server expects. The schema comes from outside, so each part is
 * read through helpers that yield something empty when the type is not the expected one. While the
 * form is open, numbers are held as text, and only answersOf converts them. An empty string means
 * "no answer" throughout.
 */
import { recordOf } from '#shared/workflow/json-value';

export type FieldAnswer = string | boolean | readonly string[];

/** A field of the form that a server sent. */
export interface QuestionField {
  /**
   * The key in the schema, under which the answer is also sent back.
   */
  readonly name: string;
  readonly label: string;
  readonly hint: string;
  readonly kind: 'text' | 'number' | 'yes-no' | 'choice' | 'choices';
  readonly isRequired: boolean;
  readonly options: readonly { readonly value: string; readonly label: string }[];
  /**
   * Stands in for the answer until the user gives one.
   */
  readonly initial: FieldAnswer;
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** Reads the form out of its JSON schema. What is unknown can be written as text. */
export function questionFields(schema: Readonly<Record<string, unknown>>): QuestionField[] {
  const required = listOf(schema['required']);
  return Object.entries(recordOf(schema['properties'])).map(([name, property]) => {
    const field = recordOf(property);
    const options = optionsOf(field);
    const kind = kindOf(field, options.length > 0);
    return {
      name,
      label: textOf(field['title']) || name,
      hint: textOf(field['description']),
      kind,
      isRequired: required.includes(name),
      options,
      initial: initialOf(kind, field['default']),
    };
  });
}

/**
 * The type is looked at before the options, so a number with an enum is still typed in as a
 * number. Only fields of other types become a choice, and only if at least one option was found.
 */
function kindOf({ type }: Readonly<Record<string, unknown>>, hasOptions: boolean) {
  if (type === 'boolean') return 'yes-no';
  if (type === 'number' || type === 'integer') return 'number';
  if (type === 'array') return 'choices';
  return hasOptions ? 'choice' : 'text';
}

/** The choices with their names, in each of the ways in which a schema may give them. */
function optionsOf(field: Readonly<Record<string, unknown>>): QuestionField['options'] {
  // For a list, the options describe its items and not the list itself.
  const source = field['type'] === 'array' ? recordOf(field['items']) : field;
  // Names belong to the enum values by position: with enum ["1", "2"] and names ["First",
  // "Second"], "2" is labelled "Second". A missing name falls back to the value.
  const names = listOf(source['enumNames']);
  const named = [...listOf(source['oneOf']), ...listOf(source['anyOf'])].map(recordOf);
  return [
    ...listOf(source['enum']).map((value, index) => ({
      value: String(value),
      label: textOf(names[index]) || String(value),
    })),
    ...named
      .filter((option) => 'const' in option)
      .map((option) => ({
        value: String(option['const']),
        label: textOf(option['title']) || String(option['const']),
      })),
  ];
}

/**
 * A default of the wrong type counts as none. The number 2 becomes "2", and 0 becomes "0", which
 * is not empty and so is still sent.
 */
function initialOf(kind: QuestionField['kind'], value: unknown): FieldAnswer {
  if (kind === 'yes-no') return value === true;
  if (kind === 'choices') return listOf(value).map(String);
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

/** The answers as the server wants them. What was left empty is left out. */
export function answersOf(
  fields: readonly QuestionField[],
  given: Readonly<Record<string, FieldAnswer>>,
): Record<string, unknown> {
  const answers = fields.map(({ name, kind, initial }) => {
    // Only a missing answer falls back. A field that the user emptied stays empty, even if it has
    // a default.
    const answer = given[name] ?? initial;
    // The check for empty text is needed because Number('') is 0, which would send an answer
    // nobody gave.
    return [name, kind === 'number' && answer !== '' ? Number(answer) : answer] as const;
  });
  // Only empty text is dropped. False and an empty list are answers and stay.
  return Object.fromEntries(answers.filter(([, answer]) => answer !== ''));
}
