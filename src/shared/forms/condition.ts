/*
 * Describes conditions on form fields as data: single tests are joined by `and` or `or` into
 * groups, which may hold further groups.
 */
import { z } from 'zod';

/**
 * One list serves every kind of field; whether an operator suits a field or its value isn't
 * checked here.
 */
export const conditionOperatorSchema = z.enum([
  'equals',
  'not-equals',
  'contains',
  'not-contains',
  'starts-with',
  'ends-with',
  'greater-than',
  'greater-than-or-equal',
  'less-than',
  'less-than-or-equal',
  'empty',
  'not-empty',
  'selected',
  'not-selected',
  'date-before',
  'date-after',
  'date-on-or-before',
  'date-on-or-after',
]);

/** Tests the value of one field against a value, or against another field. */
export const conditionSchema = z.object({
  id: z.string().min(1),
  fieldId: z.string().min(1),
  operator: conditionOperatorSchema,
  value: z.unknown().optional(),
  compareFieldId: z.string().min(1).optional(),
});

/**
 * At most 100 conditions and 20 direct subgroups; an empty list of conditions passes, and depth
 * has no limit here.
 */
export const conditionGroupSchema = z.object({
  operator: z.enum(['and', 'or']),
  conditions: z.array(conditionSchema).max(100),
  // A getter, because the schema refers to itself: the name is read only after the constant has
  // been set.
  get groups() {
    return z.array(conditionGroupSchema).max(20).optional();
  },
});

export type FormCondition = z.infer<typeof conditionSchema>;
export type FormConditionGroup = z.infer<typeof conditionGroupSchema>;
