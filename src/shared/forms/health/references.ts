/*
 * Lists the ids by which the parts of a form point at one another, as flat records of place, part
 * and id. `formReferences` walks the fields, then the sections, rules and calculations of the
 * layout, and adds to each record the owner it was found in. The smaller functions return records
 * without an owner, for one field, validation rule, condition, action or calculation. No id is
 * looked up in the form, so one that names nothing is listed too.
 */
import type { FormCondition, FormConditionGroup } from '#shared/forms/condition';
import { flattenConditions } from '#shared/forms/evaluation/conditions';
import type { FormCalculation, LogicAction, LogicRule } from '#shared/forms/layout';
import type { ValidationRule } from '#shared/forms/validation-rule';
import type { AppFormField, FormLayout } from '#shared/records/app';

/** The places in which a form names a part of itself, each with what it names there. */
const PLACES = {
  'field-section': 'section',
  'field-page': 'page',
  'field-calculation': 'calculation',
  'default-field': 'field',
  'default-calculation': 'calculation',
  'options-field': 'field',
  'validation-field': 'field',
  'condition-field': 'field',
  'condition-comparison': 'field',
  'action-field': 'field',
  'action-section': 'section',
  'action-page': 'page',
  'action-source': 'field',
  'action-calculation': 'calculation',
  'calculation-target': 'field',
  'calculation-source': 'field',
  'section-page': 'page',
} as const;

export type ReferencePlace = keyof typeof PLACES;
/**
 * The distinct values of PLACES: field, section, page and calculation. They stay literal types
 * only because of `as const` above.
 */
export type FormPart = (typeof PLACES)[ReferencePlace];

export interface FormReference {
  readonly place: ReferencePlace;
  /** What is named, by its id. */
  readonly part: FormPart;
  /**
   * Has to be read together with `part`, because a section and a page, say, may carry the same id.
   */
  readonly id: string;
}

export interface OwnedReference extends FormReference {
  /** The field, section, rule or calculation that names it. */
  readonly owner: {
    readonly kind: 'field' | 'section' | 'rule' | 'calculation';
    readonly id: string;
  };
}

/** Every place where a form names one of its fields, sections, pages or calculations. */
export function formReferences(
  fields: readonly AppFormField[],
  layout: FormLayout | null | undefined,
): OwnedReference[] {
  // Takes the owner first and returns the function that `map` then applies, copying each record
  // instead of writing into it.
  const of =
    (kind: OwnedReference['owner']['kind'], id: string) =>
    (reference: FormReference): OwnedReference => ({ ...reference, owner: { kind, id } });
  // Without a layout only the records of the fields remain. Repeats are kept: a rule that tests
  // the same field in two conditions yields two records.
  return [
    ...fields.flatMap((field) => fieldReferences(field).map(of('field', field.id))),
    ...(layout?.sections ?? []).flatMap(({ id, page }) =>
      optional('section-page', page).map(of('section', id)),
    ),
    ...(layout?.rules ?? []).flatMap((rule) => ruleReferences(rule).map(of('rule', rule.id))),
    ...(layout?.calculations ?? []).flatMap((calculation) =>
      calculationReferences(calculation).map(of('calculation', calculation.id)),
    ),
  ];
}

const fieldReferences = (field: AppFormField): FormReference[] => [
  ...placementReferences(field),
  ...sourceReferences(field),
  ...(field.validation ?? []).flatMap((rule) => [
    ...comparisonReferences(rule),
    ...groupReferences(rule.when),
  ]),
];

export const comparisonReferences = ({ compareFieldId }: ValidationRule): FormReference[] =>
  optional('validation-field', compareFieldId);

/** Where the field stands, and what fills it. */
export const placementReferences = (field: AppFormField): FormReference[] => [
  ...optional('field-section', field.section),
  ...optional('field-page', field.page),
  ...optional('field-calculation', field.calculationId),
];

function sourceReferences({ defaultSource, optionSource }: AppFormField): FormReference[] {
  // Held in a constant so that the check also narrows `optionSource` to the types that have a
  // `source`. Where the type does not fit, the `&&` below gives false, which `optional` turns into
  // no record.
  const optionsOfField = optionSource?.type === 'field' || optionSource?.type === 'runtime';
  return [
    ...optional('default-field', defaultSource?.type === 'field' && defaultSource.source),
    ...optional(
      'default-calculation',
      defaultSource?.type === 'calculation' && defaultSource.calculationId,
    ),
    ...optional('options-field', optionsOfField && optionSource.source),
  ];
}

const groupReferences = (group: FormConditionGroup | undefined): FormReference[] =>
  group ? flattenConditions(group).flatMap(conditionReferences) : [];

export const conditionReferences = (condition: FormCondition): FormReference[] => [
  reference('condition-field', condition.fieldId),
  ...optional('condition-comparison', condition.compareFieldId),
];

/**
 * `enabled` is not read, so a rule that is switched off still counts as naming its parts.
 */
const ruleReferences = ({ when, actions = [] }: LogicRule): FormReference[] => [
  ...groupReferences(when),
  ...actions.flatMap(actionReferences),
];

const ACTION_PLACES: Partial<Record<LogicAction['target'], ReferencePlace>> = {
  field: 'action-field',
  section: 'action-section',
};

/**
 * Yields one to three records. Copying `price` into the field `copy` gives `action-field` with
 * `copy` and `action-source` with `price`; a target missing from ACTION_PLACES, such as a page,
 * falls back to `action-page`.
 */
export const actionReferences = (action: LogicAction): FormReference[] => [
  reference(ACTION_PLACES[action.target] ?? 'action-page', action.targetId),
  ...optional('action-source', action.sourceFieldId),
  ...optional('action-calculation', action.calculationId),
];

export const calculationReferences = (calculation: FormCalculation): FormReference[] => [
  reference('calculation-target', calculation.targetFieldId),
  ...(calculation.sourceFieldIds ?? []).map((id) => reference('calculation-source', id)),
];

const reference = (place: ReferencePlace, id: string): FormReference => ({
  place,
  part: PLACES[place],
  id,
});

/**
 * An empty id counts as none, like false, null and undefined. The result is a list so that callers
 * can spread it.
 */
const optional = (place: ReferencePlace, id: string | false | null | undefined): FormReference[] =>
  id ? [reference(place, id)] : [];
