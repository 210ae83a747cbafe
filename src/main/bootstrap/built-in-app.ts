import type { CatalogItem } from '#shared/forms/catalog/catalog-item';
import type {
  AppDefinition,
  AppFormField,
  AppTemplateDefinition,
  FormLayout,
} from '#shared/records/app';

import { templateCollectionService } from '../apps/templates/template-collection-service';
import { getRawDb, withTransaction } from '../database/client';
import { appFormRepo } from '../database/repos/app-form-repo';
import { appRepo } from '../database/repos/app-repo';
import { appTemplateRepo } from '../database/repos/app-template-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import type { WrittenWorkflow } from '../workflows/workflow-builder';

/** An app that comes with Orvane, with all that belongs to it. */
export interface BuiltInApp extends Pick<
  AppDefinition,
  'id' | 'name' | 'description' | 'previewMode'
> {
  readonly previewFormat?: AppDefinition['previewFormat'];
  /** A text: the user files apps under categories of their own. */
  readonly category: string;
  readonly workflow: WrittenWorkflow;
  readonly formId: string;
  /** That of the app, with " Form", when absent. */
  readonly formName?: string;
  /** That of the app when absent. */
  readonly formDescription?: string;
  readonly fields: AppFormField[];
  readonly layout: FormLayout;
  /** For the result. */
  readonly template?: Pick<AppTemplateDefinition, 'id' | 'name' | 'description' | 'template'>;
  /** What a field of the form lets people choose from. */
  readonly designs?: DesignCollection;
}

export interface DesignCollection {
  readonly name: string;
  /** The ids of the templates begin so, and end with that of the design. */
  readonly idPrefix: string;
  readonly items: readonly CatalogItem[];
}

type BuiltInTable =
  | 'workflow_definitions'
  | 'app_form_definitions'
  | 'app_template_definitions'
  | 'app_definitions'
  | 'api_integrations'
  | 'dashboards';

/**
 * A record that Orvane has written anew is as untouched as on its first day. By that, only those that
 * somebody has changed since are sent to the user's other computers.
 */
export const countAsUntouched = (table: BuiltInTable, id: string): void =>
  void getRawDb().prepare(`UPDATE ${table} SET created_at = updated_at WHERE id = ?`).run(id);

/** Whether somebody has changed the record since Orvane wrote it. */
export const isChanged = (table: BuiltInTable, id: string): boolean =>
  getRawDb().prepare(`SELECT 1 FROM ${table} WHERE id = ? AND created_at <> updated_at`).get(id) !==
  undefined;

/**
 * Stores an app under its fixed ids, in place of what was there, but for what somebody has changed or
 * switched off. All of it, or nothing.
 */
export const storeBuiltInApp = (app: BuiltInApp): void =>
  withTransaction(() => {
    const { workflow, formId, fields, layout, template, designs, ...facts } = app;
    const { formName = `${app.name} Form`, formDescription = app.description, ...texts } = facts;

    /** These go together: all are written, or none. */
    const replace = (records: Partial<Record<BuiltInTable, string>>, store: () => void) => {
      const rows = Object.entries(records) as [BuiltInTable, string][];
      if (rows.some((row) => isChanged(...row))) return;
      store();
      for (const row of rows) countAsUntouched(...row);
    };

    if (designs) {
      const { name, items, idPrefix } = designs;
      const ids = items.map(({ id }) => `${idPrefix}-${id}`);
      const replaced = new Set(ids.filter((id) => !isChanged('app_template_definitions', id)));
      templateCollectionService.install(name, items, idPrefix, (id) => replaced.has(id));
      for (const id of replaced) countAsUntouched('app_template_definitions', id);
    }
    replace(
      {
        workflow_definitions: workflow.id,
        app_form_definitions: formId,
        ...(template && { app_template_definitions: template.id }),
      },
      () => {
        if (template) appTemplateRepo.upsert({ ...template, enabled: true });
        workflowRepo.upsert(workflow.id, workflow.name, '1.0.0', true, JSON.stringify(workflow));
        appFormRepo.upsert({
          id: formId,
          name: formName,
          description: formDescription,
          enabled: true,
          fields,
          layout,
        });
      },
    );
    replace({ app_definitions: app.id }, () =>
      appRepo.upsert({
        ...texts,
        workflowId: workflow.id,
        formId,
        templateId: template?.id ?? null,
        enabled: true,
        formFields: fields,
      }),
    );
  });
