/*
 * Describes the stored layout of a form as zod schemas, from which the types at the end are
 * inferred, so that a changed schema changes the types with it. The smaller schemas are put
 * together in `formLayoutSchema`. Only the shape is checked: whether an id is unique, or names
 * something that exists, is not tested here. Parsing drops keys that a schema does not list.
 */
import { z } from 'zod';

import { conditionGroupSchema } from '#shared/forms/condition';
import { ENTERPRISE_FORM_SCHEMA_VERSION, FORM_LIMITS } from '#shared/forms/limits';

/**
 * `type` is not tied to the optional properties, so whoever carries out an action has to allow for
 * a missing `sourceFieldId`, `calculationId` or `value`.
 */
export const logicActionSchema = z.object({
  id: z.string().min(1),
  type: z.enum([
    'show',
    'hide',
    'enable',
    'disable',
    'require',
    'optional',
    'set-value',
    'clear-value',
    'copy-value',
    'calculate',
    'set-default',
    'set-options',
  ]),
  target: z.enum(['field', 'section', 'page']),
  targetId: z.string().min(1),
  value: z.unknown().optional(),
  sourceFieldId: z.string().optional(),
  calculationId: z.string().optional(),
  options: z.array(z.string()).optional(),
});

/**
 * `actions` has to be there but may be empty; 100 entries pass and 101 fail.
 */
export const logicRuleSchema = z.object({
  id: z.string().min(1),
  name: z.string().min(1).max(120),
  enabled: z.boolean(),
  when: conditionGroupSchema,
  actions: z.array(logicActionSchema).max(100),
});

/**
 * At least one source is required, so code that takes sources away must not leave a calculation
 * with an empty list. The same source may appear twice.
 */
export const calculationSchema = z.object({
  id: z.string().min(1),
  name: z.string().min(1).max(120),
  targetFieldId: z.string().min(1),
  operation: z.enum(['sum', 'product', 'difference', 'divide', 'average', 'concat', 'age']),
  sourceFieldIds: z.array(z.string().min(1)).min(1).max(50),
  separator: z.string().max(20).optional(),
  precision: z.int().min(0).max(10).optional(),
});

const sectionSchema = z.object({
  id: z.string().min(1),
  title: z.string(),
  description: z.string().optional(),
  page: z.string().nullish(),
  collapsible: z.boolean().optional(),
  collapsedByDefault: z.boolean().optional(),
  appearance: z.enum(['plain', 'card', 'notice']).optional(),
});

/**
 * A page does not list what stands on it; sections and fields point to it by its id.
 */
const pageSchema = z.object({
  id: z.string().min(1),
  title: z.string(),
  description: z.string().optional(),
  /** Shows what was entered for a last look. */
  review: z.boolean().optional(),
});

const resultPanelSchema = z.object({
  title: z.string().max(80).optional(),
  keepOpenOnRun: z.boolean().optional(),
  allowCopy: z.boolean().optional(),
  emptyMessage: z.string().max(300).optional(),
});

/**
 * Null and undefined pass as a whole, so the inferred type includes both. `sections` is required
 * but may be empty, and `schemaVersion` may be absent but not differ from the current one.
 */
export const formLayoutSchema = z
  .object({
    schemaVersion: z.literal(ENTERPRISE_FORM_SCHEMA_VERSION).optional(),
    mode: z.enum(['default', 'stepper', 'workbench', 'split']),
    resultPanel: resultPanelSchema.optional(),
    orientation: z.enum(['horizontal', 'vertical']),
    accentColor: z.string().nullish(),
    submitLabel: z.string().min(1).max(80).optional(),
    sections: z.array(sectionSchema),
    pages: z.array(pageSchema).max(100).optional(),
    rules: z.array(logicRuleSchema).max(FORM_LIMITS.rules).optional(),
    calculations: z.array(calculationSchema).max(250).optional(),
    spacing: z.enum(['compact', 'comfortable', 'spacious']).optional(),
    labelPlacement: z.enum(['top', 'left']).optional(),
    showProgress: z.boolean().optional(),
    allowDraft: z.boolean().optional(),
  })
  .nullish();

export type LogicAction = z.infer<typeof logicActionSchema>;
export type LogicRule = z.infer<typeof logicRuleSchema>;
export type FormCalculation = z.infer<typeof calculationSchema>;
export type FormSection = z.infer<typeof sectionSchema>;
export type FormPage = z.infer<typeof pageSchema>;
export type FormResultPanel = z.infer<typeof resultPanelSchema>;
