/*
 * Holds the wording for operators, groups, actions and calculations, and turns it into the option
 * lists that the selects show. The tables are keyed by the types of the form layout, so a value
 * added there without a label here fails to compile. Two of the lists depend on the current
 * choice: they disable or leave out what does not fit it.
 */
import type { FormCondition } from '#shared/forms/condition';
import type { FormCalculation, LogicAction } from '#shared/forms/layout';

type Operator = FormCondition['operator'];

/**
 * The order of the keys is the order in the select.
 */
const OPERATORS: Readonly<Record<Operator, string>> = {
  equals: 'is',
  'not-equals': 'is not',
  contains: 'contains',
  'not-contains': 'does not contain',
  'starts-with': 'starts with',
  'ends-with': 'ends with',
  'greater-than': 'is greater than',
  'greater-than-or-equal': 'is at least',
  'less-than': 'is less than',
  'less-than-or-equal': 'is at most',
  empty: 'is empty',
  'not-empty': 'is not empty',
  selected: 'is selected',
  'not-selected': 'is not selected',
  'date-before': 'is before',
  'date-after': 'is after',
  'date-on-or-before': 'is on or before',
  'date-on-or-after': 'is on or after',
};
const CONDITION_OPERATORS = optionsOf(OPERATORS);
/**
 * Filters by prefix, so a further operator starting with 'date-' would be withheld as well.
 */
const OFFERED_OPERATORS = CONDITION_OPERATORS.filter(({ value }) => !value.startsWith('date-'));

/** Those that compare days are kept where a form has them, but not offered. */
export const operatorOptions = (current: Operator) =>
  current.startsWith('date-') ? CONDITION_OPERATORS : OFFERED_OPERATORS;

/**
 * False for the two emptiness tests alone; 'selected' and 'not-selected' still take a value. The
 * condition row hides both the value and the field comparison when this is false.
 */
export const hasValue = ({ operator }: FormCondition): boolean =>
  operator !== 'empty' && operator !== 'not-empty';

export const GROUP_OPTIONS = optionsOf({
  and: 'All conditions (AND)',
  or: 'Any condition (OR)',
});

const ACTIONS: Readonly<Record<LogicAction['type'], string>> = {
  show: 'Show',
  hide: 'Hide',
  enable: 'Enable',
  disable: 'Disable',
  require: 'Make required',
  optional: 'Make optional',
  'set-value': 'Set value',
  'clear-value': 'Clear value',
  'copy-value': 'Copy value',
  calculate: 'Calculate',
  'set-default': 'Set default',
  'set-options': 'Change options',
};

/**
 * The single place that says which actions fit sections and pages; both option lists below rely on
 * it and so cannot disagree.
 */
const worksOnAll = (type: LogicAction['type']) => type === 'show' || type === 'hide';

/** Sections and pages can only be shown and hidden. */
export const actionOptions = (target: LogicAction['target']) =>
  optionsOf(ACTIONS).map((option) => ({
    ...option,
    disabled: target !== 'field' && !worksOnAll(option.value),
  }));

/**
 * The same limit seen from the action: for 'require', section and page stay listed but disabled,
 * whereas for 'hide' all three can be chosen.
 */
export const targetOptions = (type: LogicAction['type']) =>
  optionsOf({ field: 'Field', section: 'Section', page: 'Page / step' }).map((option) => ({
    ...option,
    disabled: option.value !== 'field' && !worksOnAll(type),
  }));

const OPERATIONS: Readonly<Record<FormCalculation['operation'], string>> = {
  sum: 'Sum',
  product: 'Product',
  difference: 'Difference',
  divide: 'Divide',
  average: 'Average',
  concat: 'Join text',
  age: 'Age from date',
};
export const OPERATION_OPTIONS = optionsOf(OPERATIONS);

/**
 * Turns { and: 'All' } into [{ value: 'and', label: 'All' }]. The cast is needed because
 * `Object.keys` is typed as plain strings. It must stay a function declaration: the constants
 * above call it while the module loads, and a `const` would not be initialised yet.
 */
function optionsOf<Value extends string>(labels: Readonly<Record<Value, string>>) {
  return (Object.keys(labels) as Value[]).map((value) => ({ value, label: labels[value] }));
}
