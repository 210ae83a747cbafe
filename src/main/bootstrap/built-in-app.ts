import type { AppDefinition, AppFormField, FormLayout } from '#shared/records/app';

import { getRawDb, withTransaction } from '../database/client';
import { appFormRepo } from '../database/repos/app-form-repo';
import { appRepo } from '../database/repos/app-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import type { WrittenWorkflow } from '../workflows/workflow-builder';

/** An app that comes with Orvane, with all that belongs to it. */
export interface BuiltInApp extends Pick<
  AppDefinition,
  'id' | 'name' | 'description' | 'previewMode' | 'previewFormat'
> {
  /** A text: the user files apps under categories of their own. */
  readonly category: string;
  readonly workflow: WrittenWorkflow;
  readonly formId: string;
  readonly fields: AppFormField[];
  readonly layout: FormLayout;
}

type BuiltInTable =
  'workflow_definitions' | 'app_form_definitions' | 'app_definitions' | 'api_integrations';

/**
 * A record that Orvane has written anew is as untouched as on its first day. By that, only those that
 * somebody has changed since are sent to the user's other computers.
 */
export const countAsUntouched = (table: BuiltInTable, id: string): void =>
  void getRawDb().prepare(`UPDATE ${table} SET created_at = updated_at WHERE id = ?`).run(id);

/** Stores an app under its fixed ids, in place of what was there. All of it, or nothing. */
export const storeBuiltInApp = (app: BuiltInApp): void =>
  withTransaction(() => {
    const { workflow, formId, fields, layout, ...texts } = app;
    workflowRepo.upsert(workflow.id, workflow.name, '1.0.0', true, JSON.stringify(workflow));
    appFormRepo.upsert({
      id: formId,
      name: `${app.name} Form`,
      description: app.description,
      enabled: true,
      fields,
      layout,
    });
    appRepo.upsert({
      ...texts,
      workflowId: workflow.id,
      formId,
      enabled: true,
      formFields: fields,
    });
    countAsUntouched('workflow_definitions', workflow.id);
    countAsUntouched('app_form_definitions', formId);
    countAsUntouched('app_definitions', app.id);
  });
