/*
 * Cleans the conditional parts of a form: validation rules, logic rules and calculations.
 * Conditions of both kinds of rule go through conditionsOf, which normalizes the group and then
 * counts whether a condition was lost on the way. Names of fields, sections and pages become ids
 * through the resolvers passed in, and a name that they don't know stays and isn't counted as a
 * loss. Entries of an unknown kind are dropped, except that a logic rule stays even when nothing
 * usable is left in it.
 */
import { type FormConditionGroup, conditionOperatorSchema } from '#shared/forms/condition';
import type { DraftNames, Resolve } from '#shared/forms/drafts/draft-names';
import { listOf, optionalInteger, textOrNothing, wordsOf } from '#shared/forms/drafts/draft-values';
import {
  calculationSchema,
  type FormCalculation,
  type LogicAction,
  logicActionSchema,
  type LogicRule,
} from '#shared/forms/layout';
import { FORM_LIMITS } from '#shared/forms/limits';
import { type ValidationRule, validationTypeSchema } from '#shared/forms/validation-rule';
import { isRecord, type JsonRecord, recordOf } from '#shared/workflow/json-value';

/**
 * The outermost group has depth 0, so six levels are kept, 0 to 5.
 */
const MAX_GROUP_DEPTH = 5;
const MAX_CALCULATIONS = 250;

/**
 * The choices are read from the schemas, so an option added there is accepted here too.
 */
const OPERATORS = conditionOperatorSchema.options;
const VALIDATION_TYPES = validationTypeSchema.options;
const ACTION_TYPES = logicActionSchema.shape.type.options;
const TARGETS = logicActionSchema.shape.target.options;
const OPERATIONS = calculationSchema.shape.operation.options;

/**
 * Finds the value in the list instead of casting it, which gives the result the exact type of a
 * choice. Letter case counts.
 */
const known = <Choice>(choices: readonly Choice[], value: unknown): Choice | undefined =>
  choices.find((choice) => choice === value);

/** Null when nothing is given that could be a condition. */
export function normalizeConditionGroup(
  given: unknown,
  field: Resolve,
  depth = 0,
): FormConditionGroup | undefined {
  // An empty object is treated like no group at all. It holds no conditions either, so the rule
  // around it stays switched on.
  if (depth > MAX_GROUP_DEPTH || !isRecord(given) || Object.keys(given).length === 0) {
    return undefined;
  }
  // The index is the place in the draft, so when the first condition is dropped, the second is
  // still "condition-2". Conditions after the hundredth are cut off, and conditionsOf notices that
  // as a loss.
  const conditions = listOf(given.conditions, 100).flatMap((entry, index) => {
    const { id, fieldId, operator, value, compareFieldId } = recordOf(entry);
    const test = known(OPERATORS, operator);
    if (!test || typeof fieldId !== 'string') return [];
    // A missing or empty name spreads as nothing below, which leaves compareFieldId out
    // altogether.
    const compared = textOrNothing(compareFieldId);
    return {
      id: wordsOf(id, `condition-${index + 1}`),
      fieldId: field(fieldId),
      operator: test,
      value,
      ...(compared && { compareFieldId: field(compared) }),
    };
  });
  // A group that lies too deep gives undefined and vanishes from the list, together with its
  // conditions.
  const groups = listOf(given.groups).flatMap(
    (group) => normalizeConditionGroup(group, field, depth + 1) ?? [],
  );
  return {
    operator: given.operator === 'or' ? 'or' : 'and',
    conditions,
    ...(groups.length > 0 && { groups }),
  };
}

/** How many conditions a group of any shape has, with those of its inner groups. */
const countConditions = (group: unknown): number => {
  // Reads a raw draft and a normalized group alike, which is what makes the two counts comparable.
  // No group counts as 0.
  const { conditions, groups } = recordOf(group);
  return listOf(groups).reduce<number>(
    (sum, inner) => sum + countConditions(inner),
    listOf(conditions).length,
  );
};

/**
 * What a rule depends on. A rule that lost a condition would apply where nobody wants it, so it is
 * switched off until somebody has looked at it.
 */
function conditionsOf({ when, enabled }: JsonRecord, field: Resolve) {
  const group = normalizeConditionGroup(when, field);
  // Seven nested groups with one condition each count 7 in the draft but 6 after the cut by depth,
  // so such a rule is switched off. Without any conditions both counts are 0 and it stays on.
  const isWhole = countConditions(group) === countConditions(when);
  return { group, enabled: enabled !== false && isWhole };
}

export const normalizeValidationRules = (given: unknown, field: Resolve): ValidationRule[] =>
  listOf(given, 50).flatMap((entry, index) => {
    // The type is checked first, so an unknown check is dropped whatever its conditions are. Those
    // left keep the number of their place in the draft.
    const rule = recordOf(entry);
    const type = known(VALIDATION_TYPES, rule.type);
    if (!type) return [];
    const { group, enabled } = conditionsOf(rule, field);
    const compared = textOrNothing(rule.compareFieldId);
    return {
      id: wordsOf(rule.id, `validation-${index + 1}`),
      type,
      value: rule.value,
      ...(compared && { compareFieldId: field(compared) }),
      message: textOrNothing(rule.message)?.slice(0, 500),
      enabled,
      when: group,
    };
  });

export const normalizeLogicRules = (given: unknown, names: DraftNames): LogicRule[] =>
  listOf(given, FORM_LIMITS.rules).map((entry, index) => {
    // Each entry gives a rule. One without conditions gets an empty 'and' group, since a logic
    // rule must have a group, while a validation rule may go without.
    const rule = recordOf(entry);
    const { group, enabled } = conditionsOf(rule, names.field);
    return {
      id: wordsOf(rule.id, `rule-${index + 1}`),
      name: wordsOf(rule.name, `Rule ${index + 1}`).slice(0, 120),
      enabled,
      when: group ?? { operator: 'and', conditions: [] },
      actions: listOf(rule.actions, 100).flatMap(
        (action, place) => normalizeAction(recordOf(action), place, names) ?? [],
      ),
    };
  });

function normalizeAction(
  { id, type, target, targetId, value, sourceFieldId, calculationId, options }: JsonRecord,
  place: number,
  names: DraftNames,
): LogicAction | undefined {
  // Both words must be known: the first says what happens, the second also picks the resolver
  // below, so that a target of 'page' looks up targetId among the pages.
  const does = known(ACTION_TYPES, type);
  const part = known(TARGETS, target);
  if (!does || !part || typeof targetId !== 'string') return undefined;
  // An empty source is passed on as it is, and only one with text is looked up among the fields.
  const source = textOrNothing(sourceFieldId);
  return {
    id: wordsOf(id, `action-${place + 1}`),
    type: does,
    target: part,
    targetId: names[part](targetId),
    value,
    sourceFieldId: source && names.field(source),
    calculationId: textOrNothing(calculationId),
    ...(Array.isArray(options) && { options: options.map((option) => wordsOf(option)) }),
  };
}

export const normalizeCalculations = (given: unknown, field: Resolve): FormCalculation[] =>
  listOf(given, MAX_CALCULATIONS).flatMap((entry, index) => {
    // A calculation needs a known operation and a target in text form, or it is dropped. The
    // precision is cut to a whole number from 0 to 10: 2.7 gives 2, and 12 gives 10.
    const { id, name, targetFieldId, operation, sourceFieldIds, separator, precision } =
      recordOf(entry);
    const does = known(OPERATIONS, operation);
    if (!does || typeof targetFieldId !== 'string') return [];
    return {
      id: wordsOf(id, `calculation-${index + 1}`),
      name: wordsOf(name, `Calculation ${index + 1}`).slice(0, 120),
      targetFieldId: field(targetFieldId),
      operation: does,
      sourceFieldIds: listOf(sourceFieldIds, 50).map((source) => field(wordsOf(source))),
      separator: textOrNothing(separator)?.slice(0, 20),
      precision: optionalInteger(precision, 0, 10),
    };
  });
