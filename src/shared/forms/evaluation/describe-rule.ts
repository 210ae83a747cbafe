/*
 * Puts a logic rule into words for people to read. Conditions and actions are turned into phrases
 * separately, with ids looked up as labels or titles, and then joined into one sentence. Whatever
 * an id no longer leads to is called missing, so a rule with stale ids can still be described.
 */
import { EMPTY_GROUP, flattenConditions } from '#shared/forms/evaluation/conditions';
import { fieldsById, valueText } from '#shared/forms/form-values';
import type { LogicAction, LogicRule } from '#shared/forms/layout';
import type { AppFormField, FormLayout } from '#shared/records/app';
import { shortened } from '#shared/text/start-of';

/**
 * Applies to a condition's value alone, not to labels or the whole sentence.
 */
const LONGEST_VALUE = 80;

/** A rule in one sentence, with the names that the user gave. */
export function describeRule(
  { when, actions = [] }: LogicRule,
  fields: readonly AppFormField[],
  layout: FormLayout | null | undefined,
): string {
  const labels = new Map(fields.map(({ id, label }) => [id, label]));
  const byId = fieldsById(fields);
  const conditions = flattenConditions(when ?? EMPTY_GROUP).map((condition) => {
    const { fieldId, operator, value, compareFieldId } = condition;
    const start = `${labels.get(fieldId) ?? 'Missing field'} ${words(operator)}`;
    // These two have no right side, so a value left in the condition is not shown.
    if (operator === 'empty' || operator === 'not-empty') return start;
    return compareFieldId
      ? `${start} ${labels.get(compareFieldId) ?? 'missing field'}`
      : `${start} ${describeConditionValue(value, byId.get(fieldId))}`;
  });
  const effects = actions.map(
    (action) => `${words(action.type)} ${targetName(action, labels, layout) ?? 'missing target'}`,
  );
  const joint = when?.operator === 'or' ? ' OR ' : ' AND ';
  // Joining an empty list gives an empty text, which is where "always" and "do nothing" step in.
  return `When ${conditions.join(joint) || 'always'}, then ${effects.join(', ') || 'do nothing'}.`;
}

/**
 * "date-on-or-after" becomes "date on or after".
 */
const words = (name: string): string => name.replaceAll('-', ' ');

function targetName(
  { target, targetId }: LogicAction,
  labels: ReadonlyMap<string, string>,
  layout: FormLayout | null | undefined,
): string | undefined {
  if (target === 'field') return labels.get(targetId);
  const parts = target === 'section' ? layout?.sections : layout?.pages;
  return parts?.find(({ id }) => id === targetId)?.title;
}

/** An option is called as people know it. */
function describeConditionValue(value: unknown, field: AppFormField | undefined): string {
  const { options = [], optionLabels = [] } = field ?? {};
  const written = valueText(value);
  // For a value that is no option, `indexOf` gives -1, no label is found there, and the value
  // itself is shown.
  const text = optionLabels[options.indexOf(written)] || written || '(nothing)';
  return shortened(text, LONGEST_VALUE);
}
