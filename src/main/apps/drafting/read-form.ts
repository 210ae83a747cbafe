import { type DraftedForm, draftForm } from '#shared/forms/drafts/draft-form';
import { formReferences } from '#shared/forms/health/references';
import { type CurrentFormLayout, migrateFormSchema } from '#shared/forms/migrate';
import { type EditableForm, removeFormPart } from '#shared/forms/remove-part';
import type { AppFormDefinition } from '#shared/records/app';
import { type JsonRecord, recordOf } from '#shared/workflow/json-value';

import { Id } from '../../core/ids';
import { checkedForm } from '../forms/form-checks';
import { type MergedField, mergeFields, overlay, restoreSettings } from './merge-fields';

/** A form as an editor holds it. One that is not stored yet has no id. */
export type FormInEditor = Partial<AppFormDefinition>;

/**
 * The form in what a model answered, ready to be stored. Of the form that the model was to change, all
 * stays that it did not write about, and every field keeps its id and its key.
 */
export function readForm(answer: unknown, current?: FormInEditor): DraftedForm {
  const written = formIn(answer);
  const before = current && migrateFormSchema(current.fields, current.layout);
  const merged = mergeFields(written.fields ?? before?.fields, before?.fields);
  if (before) placeNewFields(merged);
  const idsOf = (parts: readonly { readonly id: string }[] = []) => parts.map(({ id }) => id);
  const { form, renamedKeys } = draftForm(
    {
      name: written.name || current?.name,
      description: written.description ?? current?.description,
      fields: merged.map(({ given }) => given),
      layout: mergeLayout(recordOf(written.layout), before?.layout),
    },
    current?.id || Id.appForm(),
    before && {
      keys: before.fields.map(({ key }) => key),
      sections: idsOf(before.layout.sections),
      pages: idsOf(before.layout.pages),
    },
  );
  const content: EditableForm = {
    fields: restoreSettings(form.fields, merged),
    layout: { ...form.layout, ...lastingLayout(form, before?.layout) } as EditableForm['layout'],
  };
  forgetMissingParts(content);
  if (content.fields.length === 0) {
    throw new Error(
      'The AI-generated form did not include any input fields. Try a more specific request.',
    );
  }
  const createdAt = current?.createdAt ?? form.createdAt;
  const { name } = form;
  return { form: { ...form, createdAt, ...checkedForm({ ...content, name }) }, renamedKeys };
}

/** Some models put the form into an object around it. */
function formIn(answer: unknown): JsonRecord {
  const given = recordOf(answer);
  const written = given.fields || given.layout ? given : recordOf(given.form ?? answer);
  if (written.fields || written.layout || written.name) return written;
  throw new Error('The AI did not answer with a form. Try again, or say it in other words.');
}

/** A new field that names no place stands with the one before it. */
function placeNewFields(fields: readonly MergedField[]): void {
  for (const [index, { given, before }] of fields.entries()) {
    const neighbour = fields[index - 1]?.given;
    if (before || !neighbour) continue;
    given.section ??= neighbour.section;
    given.page ??= neighbour.page;
  }
}

const PARTS = ['sections', 'pages', 'rules', 'calculations'] as const;

function mergeLayout(written: JsonRecord, before?: CurrentFormLayout): JsonRecord {
  if (!before) return written;
  const layout = overlay(written, before);
  for (const part of PARTS) {
    const entries = written[part];
    if (!Array.isArray(entries)) continue;
    const old: readonly { readonly id: string }[] = before[part];
    layout[part] = entries.map((entry) => {
      const given = recordOf(entry);
      const match = old.find(({ id }) => id === given.id);
      return match ? overlay(given, match) : given;
    });
  }
  return layout;
}

/** What models have no words for. */
function lastingLayout({ layout }: AppFormDefinition, before?: CurrentFormLayout) {
  if (!before) return {};
  const { mode, resultPanel } = before;
  const keepsMode = layout?.mode === 'default' && (mode === 'workbench' || mode === 'split');
  return { ...(keepsMode && { mode }), ...(resultPanel && { resultPanel }) };
}

/** Takes out what names a field, section, page or calculation that the form does not have. */
function forgetMissingParts(form: EditableForm): void {
  const { fields, layout } = form;
  const parts = {
    field: fields,
    section: layout.sections,
    page: layout.pages,
    calculation: layout.calculations,
  };
  for (const { part, id } of formReferences(fields, layout)) {
    const isThere = parts[part]?.some((each: { readonly id: string }) => each.id === id);
    if (!isThere) removeFormPart(form, part, id);
  }
}
