import type { FormConditionGroup } from '#shared/forms/condition';
import type { FormPart } from '#shared/forms/health/references';
import type { AppFormField, FormLayout } from '#shared/records/app';

/** A form that can be written into. */
export interface EditableForm {
  fields: AppFormField[];
  layout: FormLayout;
}

type Names = (part: FormPart, id: string | null | undefined) => boolean;

/**
 * Takes a field, section, page or calculation out of the form, and out of every place that names it.
 * What would mean something else without it goes too: a rule that has lost its last condition, for
 * one, would always apply.
 */
export function removeFormPart(form: EditableForm, part: FormPart, id: string): void {
  const { fields, layout } = form;
  const isGone: Names = (named, namedId) => named === part && namedId === id;
  const parts = {
    field: fields,
    section: layout.sections,
    page: layout.pages,
    calculation: layout.calculations,
  };
  keep<{ readonly id: string }>(parts[part], (each) => each.id !== id);

  for (const field of fields) forgetInField(field, isGone);
  for (const section of layout.sections) if (isGone('page', section.page)) section.page = null;
  keep(layout.rules, ({ when, actions }) => {
    const hadActions = actions.length > 0;
    keep(
      actions,
      ({ target, targetId, sourceFieldId, calculationId }) =>
        !isGone(target, targetId) &&
        !isGone('field', sourceFieldId) &&
        !isGone('calculation', calculationId),
    );
    return stillTests(when, isGone) && (!hadActions || actions.length > 0);
  });
  for (const { sourceFieldIds } of layout.calculations ?? []) {
    keep(sourceFieldIds, (source) => !isGone('field', source));
  }
  const idle = layout.calculations?.filter(
    ({ targetFieldId, sourceFieldIds }) =>
      isGone('field', targetFieldId) || sourceFieldIds.length === 0,
  );
  for (const calculation of idle ?? []) removeFormPart(form, 'calculation', calculation.id);
}

function forgetInField(field: AppFormField, isGone: Names): void {
  const { defaultSource, optionSource } = field;
  if (isGone('section', field.section)) field.section = null;
  if (isGone('page', field.page)) field.page = null;
  if (isGone('calculation', field.calculationId)) {
    delete field.calculationId;
    // Nothing fills it any more but the user.
    delete field.readOnly;
  }
  if (
    (defaultSource?.type === 'field' && isGone('field', defaultSource.source)) ||
    (defaultSource?.type === 'calculation' && isGone('calculation', defaultSource.calculationId))
  ) {
    delete field.defaultSource;
  }
  if (
    (optionSource?.type === 'field' || optionSource?.type === 'runtime') &&
    isGone('field', optionSource.source)
  ) {
    delete field.optionSource;
    if (!field.options?.length) field.options = ['Option 1', 'Option 2'];
  }
  keep(
    field.validation,
    ({ compareFieldId, when }) =>
      !isGone('field', compareFieldId) && (!when || stillTests(when, isGone)),
  );
}

/** False for a group that has lost all that it tested. */
function stillTests(group: FormConditionGroup, isGone: Names): boolean {
  const { conditions, groups = [] } = group;
  const hadTests = conditions.length + groups.length > 0;
  keep(
    conditions,
    ({ fieldId, compareFieldId }) => !isGone('field', fieldId) && !isGone('field', compareFieldId),
  );
  keep(groups, (inner) => stillTests(inner, isGone));
  return !hadTests || conditions.length + groups.length > 0;
}

/** Leaves a list alone in which all stays. */
function keep<Item>(list: Item[] | undefined, stays: (item: Item) => boolean): void {
  const staying = list?.filter(stays) ?? [];
  if (list && staying.length < list.length) list.splice(0, list.length, ...staying);
}
