/*
 * Fills in what an older or partial form lacks and returns a new form. Fields and layout take
 * separate paths: a field keeps properties unknown here, while the layout is rebuilt from a fixed
 * list of keys. Both copy with `structuredClone`, so the result shares no objects with the input,
 * and the data must be of a kind that can be cloned.
 */
import { clampInteger } from '#shared/forms/numbers';
import type { NestedFormField } from '#shared/forms/field';
import { ENTERPRISE_FORM_SCHEMA_VERSION, FORM_LIMITS } from '#shared/forms/limits';
import { oneOf } from '#shared/one-of';
import type { AppFormField, FormLayout } from '#shared/records/app';

/** A layout in the current shape, which has all of these. */
export type CurrentFormLayout = FormLayout &
  Required<
    Pick<
      FormLayout,
      | 'schemaVersion'
      | 'pages'
      | 'rules'
      | 'calculations'
      | 'spacing'
      | 'labelPlacement'
      | 'showProgress'
      | 'allowDraft'
    >
  >;

export interface CurrentForm {
  readonly fields: AppFormField[];
  readonly layout: CurrentFormLayout;
}

const NO_LAYOUT: FormLayout = { mode: 'default', orientation: 'horizontal', sections: [] };

/**
 * Brings a form of any version, origin and completeness to the current shape. What is given stays
 * as it is. Values are not judged here: `inspectFormHealth` does that.
 */
export const migrateFormSchema = (
  fields?: readonly AppFormField[] | null,
  layout?: FormLayout | null,
): CurrentForm => ({
  fields: (fields ?? []).map(migrateField),
  layout: migrateLayout(layout),
});

function migrateField(given: AppFormField): AppFormField {
  // These four are taken out because each needs its own treatment; a count that is null would
  // otherwise come back with the copy.
  const { minItems, maxItems, initialItems, itemFields, ...field } = given;
  return {
    ...structuredClone(field),
    width: field.width ?? 'full',
    validation: structuredClone(field.validation ?? []),
    ...(itemFields && { itemFields: migrateNestedFields(itemFields, 1) }),
    ...(minItems != null && { minItems: rowCount(minItems, 0) }),
    ...(maxItems != null && { maxItems: rowCount(maxItems, 1) }),
    ...(initialItems != null && { initialItems: rowCount(initialItems, 0) }),
  };
}

/**
 * '7.9' gives 7, and 500 gives 100. Text that is no number counts as 0 and is then raised to
 * `least`, so as `maxItems` it gives 1.
 */
const rowCount = (value: unknown, least: number): number =>
  clampInteger(value, least, FORM_LIMITS.arrayItems);

/** Fields inside a field, at a depth counted from 1. Those that lie too deep are left out. */
export function migrateNestedFields(
  fields: readonly NestedFormField[],
  depth: number,
): NestedFormField[] {
  // With a nesting depth of 3, the call for depth 4 ends here, so a field at depth 3 that had
  // inner fields keeps an empty list.
  if (depth > FORM_LIMITS.nestingDepth) return [];
  return fields.map(({ itemFields, ...field }) => ({
    ...structuredClone(field),
    width: field.width ?? 'full',
    validation: structuredClone(field.validation ?? []),
    ...(itemFields && { itemFields: migrateNestedFields(itemFields, depth + 1) }),
  }));
}

function migrateLayout(given?: FormLayout | null): CurrentFormLayout {
  // Cloned before anything is taken out, which also keeps the shared NO_LAYOUT from being handed
  // to callers.
  const { sections, pages, rules, calculations, resultPanel, ...layout } = structuredClone(
    given ?? NO_LAYOUT,
  );
  // A top-level key not named here is lost, so a new layout property must be added here to
  // survive. `??` replaces only null and undefined: a `showProgress` of false stays false.
  return {
    schemaVersion: ENTERPRISE_FORM_SCHEMA_VERSION,
    mode: oneOf(layout.mode, ['stepper', 'workbench', 'split'], 'default'),
    orientation: oneOf(layout.orientation, ['vertical'], 'horizontal'),
    accentColor: layout.accentColor ?? null,
    sections: (sections ?? []).map((section) => ({ ...section, page: section.page ?? null })),
    pages: pages ?? [],
    rules: rules ?? [],
    calculations: calculations ?? [],
    spacing: layout.spacing ?? 'comfortable',
    labelPlacement: layout.labelPlacement ?? 'top',
    showProgress: layout.showProgress ?? true,
    allowDraft: layout.allowDraft ?? false,
    ...(layout.submitLabel != null && { submitLabel: layout.submitLabel }),
    ...(resultPanel && { resultPanel }),
  };
}
