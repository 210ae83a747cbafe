/*
 * Describes one check on a form field as a zod schema, from which the static type is inferred. The
 * schema ties no property to the rule's type: a `min` rule parses without `value`, and
 * `equals-field` without `compareFieldId`, so whoever applies a rule must handle their absence.
 */
import { z } from 'zod';

import { conditionGroupSchema } from '#shared/forms/condition';

export const validationTypeSchema = z.enum([
  'required',
  'min',
  'max',
  'min-length',
  'max-length',
  'exact-length',
  'pattern',
  'email',
  'url',
  'number',
  'integer',
  'decimal-precision',
  'allowed-values',
  'date-min',
  'date-max',
  'file-type',
  'file-size',
  'file-count',
  'equals-field',
  'not-equals-field',
  'greater-than-field',
  'greater-than-or-equal-field',
  'less-than-field',
  'less-than-or-equal-field',
  'unique-items',
]);

export const validationRuleSchema = z.object({
  id: z.string().min(1),
  type: validationTypeSchema,
  value: z.unknown().optional(),
  compareFieldId: z.string().min(1).optional(),
  /** Shown when the rule fails. */
  message: z.string().max(500).optional(),
  enabled: z.boolean().optional(),
  /** The rule applies only while this holds. */
  when: conditionGroupSchema.optional(),
});

export type ValidationRule = z.infer<typeof validationRuleSchema>;
