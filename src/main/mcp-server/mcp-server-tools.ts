/*
 * Translates between Orvane and what MCP clients work with: tool names, input schemas and outputs
 * of bounded length. For an app, appInputShape passes each field to fieldSchema, which picks a
 * builder from INPUTS by type and adds the description and whether the field is optional. Grids
 * and arrays lead back to appInputShape for their inner fields, so nested forms are handled to any
 * depth. Nothing is stored between calls.
 */
import { z } from 'zod';

import type { NestedFormField } from '#shared/forms/field';
import type { AppFieldType } from '#shared/forms/field-types';
import { startOf } from '#shared/text/start-of';

const MAX_TOOL_NAME = 64;
const MAX_TOOL_OUTPUT = 20_000;

/** The name of a tool: `app_sales_report` for the app "Sales Report!". */
export function toolSlug(prefix: string, name: string): string {
  // Normalizing has to precede the removal: it splits "é" into "e" and an accent, and only the
  // accent is lost. A name with no usable characters leaves an empty slug and becomes "untitled".
  const slug = name
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[^a-z0-9_\s-]/g, '')
    .trim()
    .replace(/[\s_-]+/g, '_');
  // The cut can end on an underscore, so trailing ones are removed after it.
  return `${prefix}_${slug || 'untitled'}`.slice(0, MAX_TOOL_NAME).replace(/_+$/, '');
}

/** Numbers the second and later owners of a name, past any number that is somebody's own name. */
export function uniqueNames(names: readonly string[]): string[] {
  // Starts with every given name, so a numbered name cannot take one that belongs to a later
  // entry.
  const taken = new Set(names);
  const counts = new Map<string, number>();
  return names.map((name) => {
    let count = (counts.get(name) ?? 0) + 1;
    let unique = name;
    // The first owner has count 1 and keeps its name. For the others, 60 characters, an underscore
    // and up to three digits stay within the 64 allowed. For "a", "a", "a_2" the second becomes
    // a_3.
    while (count > 1 && taken.has((unique = `${name.slice(0, 60)}_${count}`))) count += 1;
    counts.set(name, count);
    taken.add(unique);
    return unique;
  });
}

type InputField = Omit<NestedFormField, 'id' | 'width'>;
type Input = (field: InputField) => z.ZodType;

const anyRecord = () => z.record(z.string(), z.unknown());

function text(
  { minLength, maxLength }: InputField,
  format: z.ZodString | z.ZodEmail = z.string(),
): z.ZodType {
  // A length of 0 or none sets no limit. The limits are added to the given format, so an email
  // must satisfy both.
  const shortest = minLength ? format.min(minLength) : format;
  return maxLength ? shortest.max(maxLength) : shortest;
}

function number({ min, max }: InputField): z.ZodNumber {
  const least = boundOf(min);
  const most = boundOf(max);
  const bounded = least === undefined ? z.number() : z.number().min(least);
  return most === undefined ? bounded : bounded.max(most);
}

function boundOf(bound: string | number | undefined): number | undefined {
  // Going through text tells an empty bound from zero: Number('') would be 0, but '' gives no
  // bound here, while 0 becomes "0" and counts. Text such as "abc" gives no bound either.
  const value = String(bound ?? '').trim();
  return value && Number.isFinite(Number(value)) ? Number(value) : undefined;
}

const optionsOf = ({ options = [] }: InputField): string[] => options.filter(Boolean);

function choice(field: InputField): z.ZodType {
  const options = optionsOf(field);
  // An enum without options would refuse everything, so a field whose options are missing or all
  // blank takes free text.
  return options.length > 0 ? z.enum(options) : text(field);
}

function choices(field: InputField): z.ZodType {
  const options = optionsOf(field);
  return z.array(options.length > 0 ? z.enum(options) : z.string());
}

/** The rows of a form are records of its inner fields. */
const rows = ({ itemFields = [] }: InputField): z.ZodType =>
  z.array(itemFields.length > 0 ? z.object(appInputShape(itemFields)) : z.string());

/** What a client can give for a field of each type. Types that are not here take a text. */
const INPUTS: { readonly [Type in AppFieldType]?: Input | null } = {
  heading: null,
  paragraph: null,
  notice: null,
  divider: null,
  spacer: null,
  hidden: null,
  file: null,
  image: null,
  signature: null,
  diagram: null,
  number,
  decimal: number,
  currency: number,
  percentage: number,
  range: number,
  rating: number,
  year: number,
  checkbox: () => z.boolean(),
  toggle: () => z.boolean(),
  email: (field) => text(field, z.email()),
  select: choice,
  'searchable-select': choice,
  radio: choice,
  'button-group': choice,
  autocomplete: choice,
  multiselect: choices,
  'checkbox-group': choices,
  tags: () => z.array(z.string()),
  array: rows,
  'editable-grid': rows,
  'key-value': anyRecord,
  json: anyRecord,
  group: anyRecord,
  name: anyRecord,
  address: anyRecord,
  api: anyRecord,
  catalog: anyRecord,
};

/** Null for a field that no client can fill in. */
export function fieldSchema(field: InputField): z.ZodType | null {
  // Null and undefined differ here: null marks a type that no client fills in, a missing entry
  // means text. Writing ?? instead would offer headings and files as text fields.
  const input = INPUTS[field.type] === undefined ? text : INPUTS[field.type];
  if (!input) return null;
  const example = field.placeholder && `e.g. ${field.placeholder}`;
  const description = [field.label, field.helpText, example].filter(Boolean).join(' — ');
  const schema = input(field).describe(description);
  return field.required ? schema : schema.optional();
}

/**
 * Fields without a key are left out, since their value could not be named. If two fields share a
 * key, the later one wins.
 */
export function appInputShape(fields: readonly InputField[]): z.ZodRawShape {
  const inputs = fields.flatMap((field): [string, z.ZodType][] => {
    const schema = field.key ? fieldSchema(field) : null;
    return schema ? [[field.key, schema]] : [];
  });
  return Object.fromEntries(inputs);
}

export const workflowInputShape = () => ({
  input: z.string().max(20_000).describe("What to do, in words — becomes the run's prompt."),
  params: anyRecord()
    .optional()
    .describe('Optional structured values the workflow reads from its input.'),
});

export function boundedOutput(output: string): string {
  // The limit is for the output alone and the note comes on top. With 20,003 characters the note
  // speaks of 3 more.
  const left = output.length - MAX_TOOL_OUTPUT;
  if (left <= 0) return output;
  return `${startOf(output, MAX_TOOL_OUTPUT)}\n…[${left} more characters in the Orvane run]`;
}
