import { z } from 'zod';

import { appFieldSchema } from '#shared/forms/field';
import { appTemplateSchema } from '#shared/forms/template';
import type { AppDefinition } from '#shared/records/app';

import { recordAudit } from '../audit/audit';
import { Id } from '../core/ids';
import { type AppInput, appRepo } from '../database/repos/app-repo';
import { installationReceiptForResource } from '../records/installation-receipts';
import { copyName } from './copy-name';
import { appRuns } from './runs/app-runs';
import { unusableParts } from './runs/runnable-app';

export interface AppChange extends Omit<AppInput, 'id'> {
  /** Absent for a new app. */
  readonly id?: string | undefined;
}

const contentSchema = z.object({
  formFields: z.array(appFieldSchema).optional(),
  template: appTemplateSchema.optional(),
});

/** The apps of the user. An app in service has a workflow, and perhaps a form, that are too. */
export const appService = {
  /** Last changed first. */
  list: appRepo.list,
  get: appRepo.get,

  /** The marketplace updates its own apps, also those that nobody may edit. */
  save({ id, ...input }: AppChange, { byMarketplace = false } = {}): AppDefinition {
    if (!byMarketplace && id && installationReceiptForResource(id, 'APP')?.allowFork === false) {
      throw new Error(
        'This app was installed from the Marketplace with editing disabled by its publisher.',
      );
    }
    const { description = '', enabled = true } = input;
    const name = input.name.trim();
    if (!name) throw new Error('App name is required.');
    validateReferences(input, enabled);
    const app = appRepo.upsert({
      ...input,
      ...contentSchema.parse(input),
      id: id || Id.app(),
      name,
      description: description.trim(),
      enabled,
    });
    const action = id ? 'App Updated' : 'App Created';
    recordAudit({ action, newValue: { id: app.id, name } });
    return app;
  },

  /** Answers the apps that are left. The workflow, the form and the runs stay. */
  remove(id: string): AppDefinition[] {
    const { name } = existing(id);
    if (appRuns.isRunning(id)) {
      throw new Error(
        'This app has a workflow run in progress. Wait for it to finish or stop it before deleting the app.',
      );
    }
    appRepo.remove(id);
    recordAudit({ action: 'App Deleted', oldValue: { id, name } });
    return appRepo.list();
  },

  /** The copy has no template. It is in service only if it could run. */
  duplicate(sourceId: string): AppDefinition {
    const source = existing(sourceId);
    const { description, workflowId, formId, category, formFields } = source;
    const { previewMode, previewFormat } = source;
    const copy = appRepo.upsert({
      id: Id.app(),
      name: copyName(source.name),
      description,
      workflowId,
      formId,
      category,
      formFields,
      previewMode,
      previewFormat,
      enabled: source.enabled && unusableParts(source).length === 0,
    });
    recordAudit({
      action: 'App Duplicated',
      newValue: { id: copy.id, sourceId, name: copy.name },
    });
    return copy;
  },
};

function existing(id: string): AppDefinition {
  const app = appRepo.get(id);
  if (app) return app;
  throw new Error('App not found.');
}

/** What is out of service itself may rely on what is. */
function validateReferences(input: Omit<AppInput, 'id'>, enabled: boolean): void {
  const refused = unusableParts(input).find(({ fault }) => enabled || fault === 'missing');
  if (!refused) return;
  const { part, fault } = refused;
  throw new Error(
    fault === 'missing'
      ? `Choose a valid ${part} for this app.`
      : `Choose an enabled ${part} for this app, or disable the app until the ${part} is ready.`,
  );
}
