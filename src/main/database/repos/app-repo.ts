/*
 * Stores apps and puts each together from its own row and the shared form and template it links
 * to. Reading takes two steps: linkedRecords fetches the linked rows for a whole batch of apps,
 * then toApp merges them into each row. A linked record takes precedence over the copy in the
 * app's row, which serves when there is no link or its target was deleted.
 */
import type { AppDefinition } from '#shared/records/app';

import { getDb, now, safeParse } from '../client';
import { appDefinitions, appFormDefinitions, appTemplateDefinitions } from '../schema/apps';
import type { RecordOf } from '../table';
import { toAppForm } from './app-form-repo';
import { EMPTY_TEMPLATE, toAppTemplate } from './app-template-repo';

type AppRow = RecordOf<typeof appDefinitions>;

/**
 * The layout cannot be given, since it comes from the linked form and has no column in the app's
 * row.
 */
export type AppInput = Pick<AppDefinition, 'id' | 'name' | 'workflowId'> &
  Partial<Omit<AppDefinition, 'formLayout' | 'createdAt' | 'updatedAt'>>;

export const appRepo = {
  /**
   * Stores an app. A link that the input lacks is removed; a stored app keeps its state, category and
   * preview unless the input has others.
   */
  upsert(input: AppInput): AppDefinition {
    // These stay undefined when absent, so that a stored value survives. The fields given a
    // default below are overwritten instead: saving without a description or formFields empties
    // them.
    const { id, name, workflowId, enabled, category, previewMode, previewFormat } = input;
    const time = now();
    const row = getDb().upsert(
      appDefinitions,
      {
        id,
        name,
        description: input.description ?? '',
        workflowId,
        formId: input.formId ?? null,
        templateId: input.templateId ?? null,
        enabled,
        category,
        formJson: JSON.stringify(input.formFields ?? []),
        templateJson: JSON.stringify(input.template ?? EMPTY_TEMPLATE),
        previewMode,
        previewFormat,
        createdAt: time,
        updatedAt: time,
      },
      ['createdAt'],
    );
    return toApp(row, linkedRecords([row]));
  },

  get(id: string): AppDefinition | null {
    const row = getDb().one(appDefinitions, { id });
    return row && toApp(row, linkedRecords([row]));
  },

  /** Last changed first. */
  list(): AppDefinition[] {
    const rows = getDb().list(appDefinitions, { order: ['updatedAt desc', 'rowid desc'] });
    // Collected once for all rows; calling this per row would repeat the form and template queries
    // for each app.
    const links = linkedRecords(rows);
    return rows.map((row) => toApp(row, links));
  },

  /** Its form and template stay. */
  remove: (id: string): void => void getDb().delete(appDefinitions, { id }),
};

/** The forms and templates of apps, each read once however many apps share it. */
function linkedRecords(apps: readonly AppRow[]) {
  // An app without a link adds nothing to the list.
  const formIds = apps.flatMap(({ formId }) => formId || []);
  const templateIds = apps.flatMap(({ templateId }) => templateId || []);
  // With no links at all, the query is skipped.
  const forms =
    formIds.length > 0 ? getDb().list(appFormDefinitions, { where: { id: formIds } }) : [];
  const templates =
    templateIds.length > 0
      ? getDb().list(appTemplateDefinitions, { where: { id: templateIds } })
      : [];
  return {
    forms: new Map(forms.map((row) => [row.id, toAppForm(row)])),
    templates: new Map(templates.map((row) => [row.id, toAppTemplate(row)])),
  };
}

function toApp(
  { formJson, templateJson, ...row }: AppRow,
  { forms, templates }: ReturnType<typeof linkedRecords>,
): AppDefinition {
  // Undefined without a link or when the form was deleted; the fields then come from formJson and
  // the layout is null.
  const form = forms.get(row.formId ?? '');
  return {
    ...row,
    // Categories were free texts once.
    category: row.category?.startsWith('AC') ? row.category : null,
    formFields: form?.fields ?? safeParse<AppDefinition['formFields']>(formJson, []),
    template:
      templates.get(row.templateId ?? '')?.template ?? safeParse(templateJson, EMPTY_TEMPLATE),
    formLayout: form?.layout ?? null,
    previewMode: row.previewMode ?? 'default',
    previewFormat: row.previewFormat ?? 'auto',
  };
}
