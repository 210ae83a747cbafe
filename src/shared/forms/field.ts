/*
 * Describes, as zod schemas, what a form field may look like: its type, width, options, default,
 * limits and nested fields. The small schemas for options, defaults, diagrams and requests are
 * plugged into appFieldSchema. That schema and nestedFieldSchema both extend anyFieldSchema, so a
 * rule placed there holds for top-level and nested fields alike. Members are checked one by one; a
 * conflict between two of them, such as minItems above maxItems, is left to the health inspection.
 */
import { z } from 'zod';

import { catalogConfigSchema } from '#shared/forms/catalog/catalog-schema';
import { APP_FIELD_TYPES } from '#shared/forms/field-types';
import { FORM_LIMITS } from '#shared/forms/limits';
import { validationRuleSchema } from '#shared/forms/validation-rule';
import { widgetConfigSchema } from '#shared/forms/widget-config';

export const appFieldTypeSchema = z.enum(APP_FIELD_TYPES);

/**
 * The const assertion keeps the names as literals, so that the enum built from them infers a union
 * of these widths instead of string.
 */
export const APP_FIELD_WIDTHS = [
  'full',
  'three-quarters',
  'two-thirds',
  'half',
  'third',
  'quarter',
  'fifth',
] as const;
export const fieldWidthSchema = z.enum(APP_FIELD_WIDTHS);

/** Where a choice field takes its options. */
export const optionSourceSchema = z.object({
  type: z.enum(['static', 'field', 'context', 'runtime']),
  source: z.string().optional(),
  /** Looks up the options of a "runtime" source while the form runs. */
  provider: z.string().optional(),
  labelPath: z.string().optional(),
  valuePath: z.string().optional(),
  searchable: z.boolean().optional(),
  clearWhenSourceChanges: z.boolean().optional(),
});

/** Where a field takes its first value. */
export const defaultSourceSchema = z.object({
  type: z.enum(['static', 'field', 'context', 'calculation', 'today']),
  value: z.unknown().optional(),
  source: z.string().optional(),
  calculationId: z.string().optional(),
});

export const diagramConfigSchema = z.object({
  engine: z.enum(['mermaid', 'pictrove']),
  urlTemplate: z.string().optional(),
  outputFormat: z.enum(['markdown-image', 'plain-link']).optional(),
});

/**
 * One row of headers or params. Rows form a list, not a record, so their order and repeated keys
 * survive parsing, and an empty key passes.
 */
export const httpActionPairSchema = z.object({
  id: z.string().optional(),
  key: z.string(),
  value: z.string(),
});

/** A button that sends a request and writes values of its answer into other fields. */
export const httpActionSchema = z.object({
  buttonLabel: z.string(),
  method: z.enum(['GET', 'POST', 'PUT', 'DELETE']),
  url: z.string(),
  headers: z.array(httpActionPairSchema).optional(),
  params: z.array(httpActionPairSchema).optional(),
  body: z.string().optional(),
  responseBindings: z
    .array(z.object({ id: z.string().optional(), path: z.string(), targetKey: z.string() }))
    .optional(),
});

/**
 * zod drops members that an object schema does not list, so a new member of a field must be added
 * here or in an extension, or parsing loses it. The limits are independent: minLength 10 with
 * maxLength 5 passes.
 */
const anyFieldSchema = z.object({
  id: z.string().min(1),
  key: z.string().min(1),
  label: z.string().min(1),
  type: appFieldTypeSchema,
  required: z.boolean(),
  readOnly: z.boolean().optional(),
  placeholder: z.string().optional(),
  helpText: z.string().optional(),
  /** Labels for `options`, by position. */
  optionLabels: z.array(z.string()).optional(),
  min: z.union([z.string(), z.number()]).optional(),
  max: z.union([z.string(), z.number()]).optional(),
  step: z.number().optional(),
  minLength: z.int().min(0).optional(),
  maxLength: z.int().min(1).optional(),
  validation: z.array(validationRuleSchema).max(50).optional(),
  defaultValue: z.unknown().optional(),
});

/** A field inside a repeating or grouped field. */
export const nestedFieldSchema = anyFieldSchema.extend({
  width: fieldWidthSchema.optional(),
  options: z.array(z.string()).max(10_000).optional(),
  // A getter, because nestedFieldSchema refers to itself: zod reads it once the constant has been
  // assigned, where a plain property would read it too early.
  get itemFields() {
    // The limit is 100 members for each list, not for the whole tree. Depth has no limit here;
    // inspectNested reports a tree that goes too deep.
    return z.array(nestedFieldSchema).max(100).optional();
  },
});

export type NestedFormField = z.infer<typeof nestedFieldSchema>;

/** A field of a form or an app. */
export const appFieldSchema = anyFieldSchema.extend({
  width: fieldWidthSchema,
  options: z.array(z.string()).optional(),
  itemFields: z.array(nestedFieldSchema).max(100).optional(),
  rows: z.int().min(1).optional(),
  accept: z.string().optional(),
  multiple: z.boolean().optional(),
  minItems: z.int().min(0).max(FORM_LIMITS.arrayItems).optional(),
  maxItems: z.int().min(1).max(FORM_LIMITS.arrayItems).optional(),
  initialItems: z.int().min(0).max(FORM_LIMITS.arrayItems).optional(),
  allowReorder: z.boolean().optional(),
  allowDuplicate: z.boolean().optional(),
  optionSource: optionSourceSchema.optional(),
  defaultSource: defaultSourceSchema.optional(),
  calculationId: z.string().optional(),
  disabled: z.boolean().optional(),
  valueMode: z.enum(['raw', 'boolean-map']).optional(),
  diagram: diagramConfigSchema.optional(),
  httpAction: httpActionSchema.optional(),
  catalog: catalogConfigSchema.optional(),
  widgetConfig: widgetConfigSchema.optional(),
  section: z.string().nullish(),
  page: z.string().nullish(),
  row: z.string().nullish(),
});
