/*
 * Finds what is wrong with a form's fields and layout and returns it as a list of issues.
 * inspectFormHealth drives one Inspection, whose methods add to a shared list and to the sets of
 * known ids. The order of calls matters: sections, pages and calculations are registered first,
 * then inspectFields registers the field ids, and only then are comparisons, rules and
 * calculations checked against them. Circular dependencies come last, and repeated issues are
 * dropped at the end.
 */
import type { FormConditionGroup } from '#shared/forms/condition';
import { EMPTY_GROUP, flattenConditions } from '#shared/forms/evaluation/conditions';
import { RUN_KEYS } from '#shared/forms/drafts/field-key';
import { dependencyCycles } from '#shared/forms/health/dependency-cycles';
import type { NestedFormField } from '#shared/forms/field';
import { fieldTypeFacts, isChoice, isRepeating } from '#shared/forms/field-types';
import { isEmptyValue, valueText } from '#shared/forms/form-values';
import type { FormCalculation, LogicAction, LogicRule } from '#shared/forms/layout';
import { FORM_LIMITS } from '#shared/forms/limits';
import type { FormPart, FormReference, ReferencePlace } from '#shared/forms/health/references';
import {
  actionReferences,
  calculationReferences,
  comparisonReferences,
  conditionReferences,
  placementReferences,
} from '#shared/forms/health/references';
import { isSafePattern } from '#shared/forms/safe-pattern';
import type { AppFormField, FormLayout } from '#shared/records/app';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

type Category = 'schema' | 'field' | 'layout' | 'options' | 'validation' | 'logic' | 'calculation';

/** Something wrong with a form. An error keeps it from being stored. */
export interface FormHealthIssue {
  /** Tells the issues of one inspection apart. */
  readonly id: string;
  readonly category: Category;
  readonly severity: 'error' | 'warning';
  readonly message: string;
  /** The field, section, page, rule or calculation concerned; missing for the whole form. */
  readonly componentId?: string;
}

/** What templates mean by these names, whatever a form has under them. */
const NAMES_OF_TEMPLATES: Readonly<Record<string, string>> = {
  year: "today's year",
  month: "today's month",
  day: "today's day",
  today: "today's date",
  now: 'the moment of the run',
  timestamp: 'the moment of the run',
  prompt: 'the prompt of the run',
  task: 'the record of the run',
  workflow: 'the workflow',
  settings: 'the settings of the run',
  variables: 'the variables of the workflow',
  results: 'the results of the steps',
  secrets: 'the secrets',
  input: 'all that the run was given',
};

/** Levels of condition groups below the first. */
const DEEPEST_GROUP = 5;

/**
 * The function gets the name of the component that holds the reference; messages that don't show
 * it ignore the argument.
 */
type MissingPart = readonly [category: Category, message: (name: string) => string];

/** What to say where a form names a part that it does not have. */
const MISSING_PARTS: Partial<Record<ReferencePlace, MissingPart>> = {
  'field-section': ['layout', (name) => `"${name}" references a missing section.`],
  'field-page': ['layout', (name) => `"${name}" references a missing page.`],
  'field-calculation': ['calculation', (name) => `"${name}" references a missing calculation.`],
  'validation-field': ['validation', () => 'A validation rule references a deleted field.'],
  'condition-field': ['logic', () => 'A condition references a deleted field.'],
  'condition-comparison': ['logic', () => 'A condition comparison references a deleted field.'],
  'action-field': ['logic', () => 'A rule action references a deleted target.'],
  'action-section': ['logic', () => 'A rule action references a deleted target.'],
  'action-page': ['logic', () => 'A rule action references a deleted target.'],
  'action-source': ['logic', () => 'A rule action references a deleted source field.'],
  'action-calculation': ['logic', () => 'A rule action references a deleted calculation.'],
  'calculation-target': [
    'calculation',
    (name) => `Calculation "${name}" has a missing target field.`,
  ],
  'calculation-source': [
    'calculation',
    (name) => `Calculation "${name}" references a deleted field.`,
  ],
};

/**
 * All that is wrong with a form, each thing once. The order counts: a refusal to store the form
 * shows the first few.
 */
export function inspectFormHealth(
  fields: readonly AppFormField[],
  layout: FormLayout | null | undefined,
): FormHealthIssue[] {
  const inspection = new Inspection();
  // Covers a missing layout as well as a layout without one of the lists, so the checks below can
  // loop without asking.
  const { sections = [], pages = [], rules = [], calculations = [] } = layout ?? {};
  inspection.uniqueIds('section', sections);
  inspection.uniqueIds('page', pages);
  inspection.uniqueIds('calculation', calculations);
  inspection.inspectFields(fields);
  // From here on, everything may name any field.
  for (const field of fields) inspection.inspectComparisons(field);
  inspection.inspectRules(rules);
  for (const calculation of calculations) inspection.inspectCalculation(calculation, fields);
  inspection.inspectUnfillable(fields, rules, calculations);
  for (const { category, message, componentId } of dependencyCycles(fields, layout)) {
    inspection.issue(category, message, componentId);
  }
  // Ids were given before this step, so numbers may be skipped in the result, yet no two issues
  // share an id.
  return dedupeIssues(inspection.issues);
}

function dedupeIssues(issues: readonly FormHealthIssue[]): FormHealthIssue[] {
  const seen = new Set<string>();
  return issues.filter(({ severity, category, componentId, message }) => {
    // The id stays out of the key, as it differs for each issue. The owner counts: two rules with
    // the same fault keep an issue each, while one calculation that names a deleted field twice
    // keeps one.
    const key = JSON.stringify([severity, category, componentId, message]);
    // add returns the set, which is truthy, so the first of several equal issues stays, at its
    // place in the order.
    return !seen.has(key) && seen.add(key);
  });
}

/**
 * Holds the state of one inspection. A second form needs a new instance, or the ids of the first
 * would count as known or duplicated.
 */
class Inspection {
  readonly issues: FormHealthIssue[] = [];

  /** The ids that references may name. */
  private readonly known: Readonly<Record<FormPart, Set<string>>> = {
    field: new Set(),
    section: new Set(),
    page: new Set(),
    calculation: new Set(),
  };

  issue(
    category: Category,
    message: string,
    componentId?: string,
    severity: FormHealthIssue['severity'] = 'error',
  ): void {
    // The number of issues so far keeps ids apart, as the list only grows. An empty component id
    // falls back to "form", just like a missing one.
    const id = `${category}-${this.issues.length}-${componentId || 'form'}`;
    // Spreading undefined or an empty text adds nothing, so componentId is left out instead of
    // being stored empty.
    this.issues.push({ id, category, severity, message, ...(componentId && { componentId }) });
  }

  uniqueIds(
    part: 'section' | 'page' | 'calculation',
    components: readonly { readonly id: string }[],
  ): void {
    const name = { section: 'Section', page: 'Page', calculation: 'Calculation' }[part];
    for (const { id } of components) {
      // isNew also registers the id. A duplicate was registered by its first bearer, so references
      // to it still resolve.
      if (isNew(id, this.known[part])) continue;
      const message = `${name} identifier "${id || '(missing)'}" is invalid or duplicated.`;
      this.issue('layout', message, id);
    }
  }

  inspectFields(fields: readonly AppFormField[]): void {
    if (fields.length === 0) {
      const message = 'This form has no components and will submit an empty input object.';
      this.issue('schema', message, undefined, 'warning');
    }
    if (fields.length > FORM_LIMITS.fields) {
      this.issue('schema', `Forms support at most ${FORM_LIMITS.fields} top-level components.`);
    }
    // Shared by the top-level fields; inspectNested keeps keys of its own for each list.
    const keys = new Set<string>();
    for (const field of fields) {
      this.inspectIdentity(field, keys);
      this.inspectReferences(placementReferences(field), field.label, field.id);
      this.inspectChoice(field);
      this.inspectNested(field.itemFields, 1, field.id);
      this.inspectValidation(field);
      // A missing minimum counts as 0 and a missing maximum as the general limit, so a minimum
      // above that limit is caught even alone. Equal numbers pass; a minimum of 3 with a maximum
      // of 2 does not.
      if ((field.minItems ?? 0) > (field.maxItems ?? FORM_LIMITS.arrayItems)) {
        const message = `"${field.label}" has a minimum row count greater than its maximum.`;
        this.issue('validation', message, field.id);
      }
    }
  }

  private inspectIdentity({ id, key, label }: AppFormField, keys: Set<string>): void {
    // An id of blanks counts as missing and is not registered. Otherwise isNew registers it here,
    // and the later reference checks depend on that.
    if (!id?.trim()) this.issue('field', 'A field is missing its stable identifier.', id);
    else if (!isNew(id, this.known.field)) {
      this.issue('field', `Field identifier "${id}" is duplicated.`, id);
    }
    // This chain gives at most one message for a key. A reserved key stops before isNew, so two
    // fields with the key "constructor" are both called reserved and neither a duplicate.
    if (!key?.trim()) {
      this.issue('field', `"${label || 'Untitled field'}" needs a parameter key.`, id);
    } else if (unsafeVariableKeys.has(key)) {
      this.issue('field', `"${label}" uses a reserved parameter key.`, id);
    } else if (!isNew(key, keys)) {
      this.issue('field', `Parameter key "${key}" is duplicated.`, id);
    } else if (RUN_KEYS.has(key)) {
      const message = `The steps can't read "${label}": every run has something of its own under the key "${key}". Choose another key.`;
      this.issue('field', message, id, 'warning');
    } else if (Object.hasOwn(NAMES_OF_TEMPLATES, key)) {
      // For the key month, the text points to input.params.month, since the bare name already
      // means today's month.
      const message = `To show "${label}" in a step, write {{ input.params.${key} }}: {{ ${key} }} is ${NAMES_OF_TEMPLATES[key]}.`;
      this.issue('field', message, id, 'warning');
    }
  }

  private inspectChoice({ id, type, label, options, optionSource }: AppFormField): void {
    // Blank options offer nothing: a list with just ' ' counts as empty, and so does a missing
    // list.
    const offersNothing = !options?.some((option) => valueText(option).trim());
    const isFixed = !optionSource || optionSource.type === 'static';
    if (isChoice(type) && offersNothing && isFixed) {
      this.issue('options', `"${label}" needs options or a dynamic option source.`, id);
    }
    // Stored values are compared exactly: ['c', 'c'] gives a set of 1 against 2 options. For a
    // missing list both sides are 0.
    if (isChoice(type) && isFixed && new Set(options).size < (options?.length ?? 0)) {
      const message = `Several options of "${label}" have the same stored value. Nobody can tell them apart.`;
      this.issue('options', message, id, 'warning');
    }
    if (optionSource?.type === 'field' && !optionSource.source) {
      this.issue('options', `"${label}" needs a source field for dependent options.`, id);
    }
  }

  private inspectNested(
    members: readonly NestedFormField[] = [],
    depth: number,
    owner: string,
  ): void {
    // Standing before the loop, this also ends the recursion. The call below is made for members
    // without items too, so with a limit of 3 a member in the third list down already triggers it:
    // two levels inside a field pass, three don't.
    if (depth > FORM_LIMITS.nestingDepth) {
      const deepest = FORM_LIMITS.nestingDepth;
      const message = `Repeating structure exceeds the supported nesting depth of ${deepest}.`;
      return this.issue('schema', message, owner);
    }
    const ids = new Set<string>();
    const keys = new Set<string>();
    for (const { id, key, itemFields } of members) {
      if (!isNew(id, ids)) {
        const message = 'A repeating structure has a missing or duplicate child identifier.';
        // Reported against the top-level field, not the member, so several bad members of one
        // structure fold into one issue.
        this.issue('field', message, owner);
      }
      if (!isNew(key, keys) || unsafeVariableKeys.has(key)) {
        const message = 'A repeating structure has a missing, duplicate, or reserved child key.';
        this.issue('field', message, owner);
      }
      this.inspectNested(itemFields, depth + 1, owner);
    }
  }

  private inspectValidation({ id: owner, validation = [] }: AppFormField): void {
    for (const { id, type, value } of validation) {
      if (!id) this.issue('validation', 'A validation rule is missing its identifier.', owner);
      if (type === 'pattern' && !isSafePattern(valueText(value))) {
        this.issue('validation', 'A pattern rule is unsafe or invalid.', owner);
      }
      if (type === 'allowed-values' && isEmptyValue(value)) {
        const message = 'A rule "Allowed values" has no values, so it refuses every entry.';
        this.issue('validation', message, owner, 'warning');
      }
    }
  }

  /** The fields with which the field's rules compare, and on which they depend. */
  inspectComparisons({ id, label, validation = [] }: AppFormField): void {
    for (const rule of validation) {
      this.inspectReferences(comparisonReferences(rule), label, id);
      // The condition of a validation rule starts at depth 0, so it has the same limits as that of
      // a logic rule.
      if (rule.when) this.inspectConditionGroup(rule.when, 0, id);
    }
  }

  inspectRules(rules: readonly LogicRule[]): void {
    if (rules.length > FORM_LIMITS.rules) {
      this.issue('logic', `Forms support at most ${FORM_LIMITS.rules} rules.`);
    }
    // Rules have no set in known, since references name fields, sections, pages and calculations
    // only.
    const ids = new Set<string>();
    for (const { id, name, when, actions = [] } of rules) {
      if (!isNew(id, ids)) {
        const message = `Logic rule identifier "${id || '(missing)'}" is invalid or duplicated.`;
        this.issue('logic', message, id);
      }
      this.inspectConditionGroup(when ?? EMPTY_GROUP, 0, id);
      if (actions.length === 0) {
        this.issue('logic', `Rule "${name || id}" has no actions.`, id, 'warning');
      }
      this.inspectActions(actions, name || id, id);
    }
  }

  private inspectConditionGroup(group: FormConditionGroup, depth: number, owner: string): void {
    // The outermost group has depth 0, so six levels pass, and a group below them is reported
    // without being looked into.
    if (depth > DEEPEST_GROUP) {
      return this.issue('logic', 'Condition groups are nested too deeply.', owner);
    }
    const most = FORM_LIMITS.conditionsPerRule;
    // Runs again for each inner group; a repeated finding has the same owner and text, so
    // dedupeIssues drops it.
    if (flattenConditions(group).length > most) {
      this.issue('logic', `A rule supports at most ${most} conditions.`, owner);
    }
    for (const condition of group.conditions ?? []) {
      this.inspectReferences(conditionReferences(condition), '', owner);
    }
    for (const inner of group.groups ?? []) this.inspectConditionGroup(inner, depth + 1, owner);
  }

  private inspectActions(actions: readonly LogicAction[], name: string, owner: string): void {
    const latest = new Map<string, LogicAction['type']>();
    for (const action of actions) {
      const { type, target, targetId } = action;
      this.inspectReferences(actionReferences(action), name, owner);
      if (target !== 'field' && type !== 'show' && type !== 'hide') {
        const message = 'Sections and pages only support Show or Hide actions.';
        this.issue('logic', message, owner);
      }
      // The kind of target belongs to the key, as a field and a page may have the same id.
      const place = `${target}:${targetId}`;
      const inverse = inverseAction(type);
      // Looks at the action before this one on the same place. For show, show, hide on field a,
      // the second show meets a show and passes, then hide meets a show, which gives one warning.
      if (inverse && latest.get(place) === inverse) {
        const message = `Rule "${name}" applies conflicting actions to the same target.`;
        this.issue('logic', message, owner, 'warning');
      }
      // Stored after the comparison; any earlier, the action would meet only itself and no
      // conflict would show.
      latest.set(place, type);
    }
  }

  /** A field that has to be filled in, and that neither the user nor the form can fill. */
  inspectUnfillable(
    fields: readonly AppFormField[],
    rules: readonly LogicRule[],
    calculations: readonly FormCalculation[],
  ): void {
    // A field counts as fillable when a calculation or a rule action targets it, whatever the type
    // of the action.
    const filled = new Set([
      ...calculations.map(({ targetFieldId }) => targetFieldId),
      ...rules.flatMap(({ actions = [] }) => actions.map(({ targetId }) => targetId)),
    ]);
    for (const { id, label, required, readOnly, defaultSource, defaultValue } of fields) {
      // A static default counts by its value. Another source, such as today, stays an object with
      // a type in it, which isEmptyValue doesn't call empty, so it counts as filling the field.
      const first = defaultSource?.type === 'static' ? defaultSource.value : defaultSource;
      if (!required || !readOnly || filled.has(id)) continue;
      if (!isEmptyValue(first) || !isEmptyValue(defaultValue)) continue;
      const message = `"${label}" is required, read-only and empty, so nobody can submit the form.`;
      this.issue('field', message, id, 'warning');
    }
  }

  inspectCalculation(calculation: FormCalculation, fields: readonly AppFormField[]): void {
    const { id, sourceFieldIds = [] } = calculation;
    const name = calculation.name || id;
    // Relies on calculationReferences listing the target first. The two are checked apart, so that
    // the message about having no sources comes right after the one about the target.
    const [target, ...sources] = calculationReferences(calculation);
    if (target) this.inspectReferences([target], name, id);
    if (sourceFieldIds.length === 0) {
      this.issue('calculation', `Calculation "${name}" needs at least one source field.`, id);
    }
    this.inspectReferences(sources, name, id);
    if (calculation.operation === 'age' || calculation.operation === 'concat') return;
    // Walking the fields rather than the sources names a field once even if it is listed twice,
    // and passes over deleted sources, which were reported above. For a sum over an array field
    // and a text field, only the array is named.
    for (const { id: source, type, label } of fields) {
      if (!sourceFieldIds.includes(source) || !holdsNoNumber(type)) continue;
      const message = `Calculation "${name}" gives nothing: "${label}" holds no single number.`;
      this.issue('calculation', message, id, 'warning');
    }
  }

  private inspectReferences(
    references: readonly FormReference[],
    name: string,
    owner: string,
  ): void {
    for (const { place, part, id } of references) {
      // A place without an entry in MISSING_PARTS leaves both names undefined and is passed over.
      const [category, message] = MISSING_PARTS[place] ?? [];
      if (category && message && !this.known[part].has(id)) {
        this.issue(category, message(name), owner);
      }
    }
  }
}

const holdsNoNumber = (type: string): boolean =>
  isRepeating(type) ||
  fieldTypeFacts(type).family === 'time' ||
  type === 'date-range' ||
  type === 'time-range';

/** Remembers a value. False when it is missing or was there before. */
function isNew(value: string, seen: Set<string>): boolean {
  // Nothing is trimmed here: a text of blanks passes as new, so a caller that minds blanks has to
  // check first, as inspectIdentity does.
  if (!value || seen.has(value)) return false;
  seen.add(value);
  return true;
}

const INVERSE_ACTIONS: readonly (readonly [LogicAction['type'], LogicAction['type']])[] = [
  ['show', 'hide'],
  ['enable', 'disable'],
  ['require', 'optional'],
];

/**
 * Reads a pair from either side: show gives hide, and hide gives show. A type in no pair, such as
 * set-value, gives undefined, so inspectActions sees no conflict for it.
 */
export const inverseAction = (type: LogicAction['type']): LogicAction['type'] | undefined =>
  INVERSE_ACTIONS.find((pair) => pair.includes(type))?.find((other) => other !== type);
