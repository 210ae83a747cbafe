import type { AppDefinition, AppFormField, FormLayout } from '#shared/records/app';

import { withTransaction } from '../database/client';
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
  });
