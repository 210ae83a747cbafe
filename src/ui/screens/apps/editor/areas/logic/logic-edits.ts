import type { FormCondition, FormConditionGroup } from '#shared/forms/condition';
import type { LogicAction, LogicRule } from '#shared/forms/layout';
import type { CurrentFormLayout } from '#shared/forms/migrate';
import type { AppFormField } from '#shared/records/app';

const LONGEST_NAME = 120;

export const newCondition = (fieldId: string): FormCondition => ({
  id: `condition-${crypto.randomUUID()}`,
  fieldId,
  operator: 'equals',
  value: '',
});

export const newAction = (targetId: string): LogicAction => ({
  id: `action-${crypto.randomUUID()}`,
  type: 'show',
  target: 'field',
  targetId,
});

/** Whether an action shows what no rule hides before it: it shows in any case. */
export function showsInVain(rules: readonly LogicRule[], { id, type, ...action }: LogicAction) {
  if (type !== 'show') return false;
  const at = rules.findIndex(({ actions }) => actions.some((each) => each.id === id));
  return !rules
    .slice(0, at + 1)
    .some(
      ({ enabled, actions }) =>
        enabled &&
        actions.some(
          (each) =>
            each.type === 'hide' &&
            each.target === action.target &&
            each.targetId === action.targetId,
        ),
    );
}

/** Hides what the action shows, in a rule before it that always holds. */
export function hideBefore(rules: LogicRule[], { id, target, targetId }: LogicAction): void {
  const at = rules.findIndex(({ actions }) => actions.some((each) => each.id === id));
  if (at === -1) return;
  rules.splice(at, 0, {
    id: `rule-${crypto.randomUUID()}`,
    name: `Hidden before “${rules[at]?.name ?? ''}”`.slice(0, LONGEST_NAME),
    enabled: true,
    when: { operator: 'and', conditions: [] },
    actions: [{ ...newAction(targetId), type: 'hide', target }],
  });
}

/** Adds a copy behind the rule, in which everything has an id of its own. */
export function duplicateLogicRule(rules: LogicRule[], id: string): string {
  const index = rules.findIndex((rule) => rule.id === id);
  const rule = rules[index];
  if (!rule) return '';
  const copy: LogicRule = {
    ...rule,
    id: `rule-${crypto.randomUUID()}`,
    name: `${rule.name.slice(0, LONGEST_NAME - 7)} (Copy)`,
    when: copiedGroup(rule.when),
    actions: rule.actions.map((action) => ({ ...action, id: newAction('').id })),
  };
  rules.splice(index + 1, 0, copy);
  return copy.id;
}

const copiedGroup = (group: FormConditionGroup): FormConditionGroup => ({
  ...group,
  conditions: group.conditions.map((each) => ({ ...each, id: newCondition('').id })),
  ...(group.groups && { groups: group.groups.map(copiedGroup) }),
});

/** The first fields and calculations of a form, for actions that need one. */
interface Offered {
  readonly fieldId: string | undefined;
  readonly calculationId: string | undefined;
}

/** What only the former type needed goes: a part that it names could otherwise never be removed. */
export function changeActionType(
  action: LogicAction,
  type: LogicAction['type'],
  { fieldId, calculationId }: Offered,
): void {
  const keepsValue = isValueAction(action.type) && isValueAction(type);
  action.type = type;
  if (!keepsValue) delete action.value;
  delete action.options;
  delete action.sourceFieldId;
  delete action.calculationId;
  if (type === 'copy-value' && fieldId) action.sourceFieldId = fieldId;
  if (type === 'calculate' && calculationId) action.calculationId = calculationId;
}

export const isValueAction = (type: LogicAction['type']): boolean =>
  type === 'set-value' || type === 'set-default';

/**
 * Has the calculation fill another field. The former one is the user's again: nothing would fill it
 * any more, and nobody could.
 */
export function retargetCalculation(
  { fields, layout }: { fields: AppFormField[]; layout: CurrentFormLayout },
  id: string,
  targetFieldId: string,
): void {
  const calculation = layout.calculations.find((each) => each.id === id);
  if (!calculation) return;
  calculation.targetFieldId = targetFieldId;
  for (const field of fields) {
    if (field.id === targetFieldId) Object.assign(field, { calculationId: id, readOnly: true });
    else if (field.calculationId === id) {
      delete field.calculationId;
      delete field.readOnly;
    }
  }
}
