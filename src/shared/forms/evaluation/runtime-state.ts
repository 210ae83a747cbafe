/*
 * Works out, for one set of values, which parts of a form the user sees and which fields are
 * enabled, required or read-only. computeRuntimeState builds new objects from the fields and the
 * layout, then lets the actions of each rule that holds write over them through applyStateAction.
 * Rules run in layout order, so a later action wins over an earlier one on the same target.
 * Options are resolved from the values before the rules act, and a rule can still replace them.
 */
import { ruleHolds } from '#shared/forms/evaluation/compute-values';
import type { FieldsById, FormValues } from '#shared/forms/form-values';
import { fieldsById, fieldValueById, valueAtPath, valueText } from '#shared/forms/form-values';
import type { LogicAction } from '#shared/forms/layout';
import type { AppFormField, FormLayout } from '#shared/records/app';
import { isRecord } from '#shared/workflow/json-value';

export interface FieldRuntimeState {
  visible: boolean;
  enabled: boolean;
  required: boolean;
  readOnly: boolean;
  options: readonly string[] | undefined;
}

interface Visibility {
  visible: boolean;
}

/** What the user sees and may do, by the ids of fields, sections and pages. */
export interface FormRuntimeState {
  readonly fields: ReadonlyMap<string, FieldRuntimeState>;
  readonly sections: ReadonlyMap<string, Visibility>;
  readonly pages: ReadonlyMap<string, Visibility>;
}

/** Begins with the fields' own settings each time, so a rule acts only while it holds. */
export function computeRuntimeState(
  fields: readonly AppFormField[],
  layout: FormLayout | null | undefined,
  values: Readonly<FormValues>,
): FormRuntimeState {
  const byId = fieldsById(fields);
  const state: FormRuntimeState = {
    fields: new Map(fields.map((field) => [field.id, ownState(field, byId, values)])),
    sections: allVisible(layout?.sections),
    pages: allVisible(layout?.pages),
  };
  for (const rule of layout?.rules ?? []) {
    // Rules are tested against the values and not against the state, so what one rule shows or
    // hides has no bearing on whether the next one holds.
    if (!ruleHolds(rule, byId, values)) continue;
    for (const action of rule.actions ?? []) applyStateAction(action, state);
  }
  return state;
}

/**
 * Each part needs an object of its own, because applyStateAction changes it in place.
 */
const allVisible = (parts: readonly { readonly id: string }[] = []): Map<string, Visibility> =>
  new Map(parts.map(({ id }) => [id, { visible: true }]));

const ownState = (
  field: AppFormField,
  fields: FieldsById,
  values: Readonly<FormValues>,
): FieldRuntimeState => ({
  visible: field.type !== 'hidden',
  enabled: field.disabled !== true,
  required: field.required,
  readOnly: field.readOnly === true,
  options: resolveFieldOptions(field, fields, values),
});

const FIELD_ACTIONS: Partial<Record<LogicAction['type'], Partial<FieldRuntimeState>>> = {
  show: { visible: true },
  hide: { visible: false },
  enable: { enabled: true },
  disable: { enabled: false },
  require: { required: true },
  optional: { required: false },
};

export function applyStateAction(action: LogicAction, state: FormRuntimeState): void {
  const { type, target, targetId, options = [] } = action;
  if (target === 'field') {
    const field = state.fields.get(targetId);
    // An action type that is not in FIELD_ACTIONS gives undefined, which Object.assign ignores, so
    // the field stays as it was. A set-options action without options leaves an empty list.
    if (field) Object.assign(field, type === 'set-options' ? { options } : FIELD_ACTIONS[type]);
    return;
  }
  // Any target other than a field or a section is looked up among the pages.
  const part = (target === 'section' ? state.sections : state.pages).get(targetId);
  if (part && (type === 'show' || type === 'hide')) part.visible = type === 'show';
}

/** Such fields take the options of another source only when they have none themselves. */
export const prefersOwnOptions = (type: string): boolean =>
  type === 'radio' || type === 'multiselect';

/** The options of a choice. Those of "context" and "runtime" come from whoever draws the form. */
export function resolveFieldOptions(
  { type: fieldType, options, optionSource }: AppFormField,
  fields: FieldsById,
  values: Readonly<FormValues>,
): readonly string[] | undefined {
  if (!optionSource || optionSource.type === 'static') return options;
  if (prefersOwnOptions(fieldType) && options?.length) return options;
  const { type, source, labelPath, valuePath } = optionSource;
  const given = type === 'field' && source ? fieldValueById(fields, values, source) : undefined;
  // A record offers its keys as options: { red: 1, blue: 2 } gives "red" and "blue".
  if (isRecord(given)) return Object.keys(given);
  if (!Array.isArray(given)) return options ?? [];
  const path = labelPath || valuePath || 'label';
  // Objects are read at the path and plain items as they are, so [{ label: 'Red' }, 'Blue'] gives
  // "Red" and "Blue". Items without a text drop out.
  return given
    .map((item) => valueText(typeof item === 'object' ? valueAtPath(item, path) : item))
    .filter(Boolean);
}
