/*
 * Saves, copies and deletes the forms that apps share, and records each change in the audit. Input
 * passes the schema and the form checks before it is written, and the audit entry follows the
 * write, so a refused change leaves no trace in either. Apps point to a form by its id, so the app
 * list is searched before a form is disabled or deleted.
 */
import { z } from 'zod';

import { appFieldSchema } from '#shared/forms/field';
import { formLayoutSchema } from '#shared/forms/layout';
import type { AppDefinition, AppFormDefinition } from '#shared/records/app';

import { recordAudit } from '../../audit/audit';
import { Id } from '../../core/ids';
import { appFormRepo } from '../../database/repos/app-form-repo';
import { appRepo } from '../../database/repos/app-repo';
import { usageLabel } from '../../records/usage-label';
import { copyName } from '../copy-name';
import { type CheckedForm, checkedForm } from './form-checks';

export interface FormInput extends CheckedForm {
  /** Absent for a new form. */
  readonly id?: string | undefined;
  readonly description?: string | undefined;
  readonly enabled?: boolean | undefined;
}

const contentSchema = z.object({ fields: z.array(appFieldSchema), layout: formLayoutSchema });

/** The forms that apps share. One that an app uses stays in service. */
export const formService = {
  /** Last changed first. */
  list: appFormRepo.list,

  save({ id, ...input }: FormInput): AppFormDefinition {
    const { description = '', enabled = true } = input;
    const name = input.name.trim();
    // The schema keeps only `fields` and `layout`, so the trimmed name is added again for the
    // check.
    const form = checkedForm({ ...contentSchema.parse(input), name });
    // Only enabled apps stand in the way here, and a form without an id cannot be in use yet. As
    // `enabled` defaults to true, leaving it out never disables a form.
    if (id && !enabled) {
      refuseWhileUsed(
        appsWith(id).filter((app) => app.enabled),
        'active app',
        'Disable or reassign those apps before disabling the form.',
      );
    }
    // An empty id counts as none, both here and for the audit action, so the two agree on what is
    // new.
    const stored = appFormRepo.upsert({
      ...form,
      id: id || Id.appForm(),
      name,
      description: description.trim(),
      enabled,
    });
    const action = id ? 'App Form Updated' : 'App Form Created';
    recordAudit({ action, newValue: { id: stored.id, name } });
    return stored;
  },

  /** Answers the forms that are left. */
  remove(id: string): AppFormDefinition[] {
    existing(id);
    // Unlike disabling, deleting is also refused for disabled apps, which would otherwise keep the
    // id of a form that is gone.
    refuseWhileUsed(appsWith(id), 'app', 'Remove or reassign those apps before deleting it.');
    appFormRepo.remove(id);
    recordAudit({ action: 'App Form Deleted', oldValue: { id } });
    return appFormRepo.list();
  },

  // The copy takes the stored content as it is, without another check, and starts with no apps,
  // since these keep pointing to the source.
  duplicate(sourceId: string): AppFormDefinition {
    const { name, description, enabled, fields, layout } = existing(sourceId);
    const copy = appFormRepo.upsert({
      id: Id.appForm(),
      name: copyName(name),
      description,
      enabled,
      fields,
      layout,
    });
    recordAudit({
      action: 'App Form Duplicated',
      newValue: { id: copy.id, sourceId, name: copy.name },
    });
    return copy;
  },
};

function existing(id: string): AppFormDefinition {
  const form = appFormRepo.get(id);
  if (form) return form;
  throw new Error('Form not found.');
}

const appsWith = (id: string): AppDefinition[] =>
  appRepo.list().filter(({ formId }) => formId === id);

/**
 * `advice` is a whole sentence that ends the message and tells the user how to free the form.
 */
function refuseWhileUsed(apps: readonly AppDefinition[], noun: string, advice: string): void {
  if (apps.length === 0) return;
  throw new Error(`This form is used by ${usageLabel(apps, noun)}. ${advice}`);
}
