/*
 * Turns an app into the text of a portable file, reads such a file back, and stores its content as
 * an app. Writing gathers settings, form and workflows, strips typed keys and preset passwords,
 * and passes the result through the reader before it becomes text. Reading checks the outer shape
 * with zod and leaves the workflows, which the schema takes as unknown, to checkedWorkflows.
 * Installing takes a bundle in the shape that the reader returns, and does its writes in one
 * transaction.
 */
import { z } from 'zod';

import { normalizeCatalogConfig } from '#shared/forms/catalog/catalog-config';
import { appFieldSchema } from '#shared/forms/field';
import { type AnyFormField, replaceSecrets } from '#shared/forms/field-value';
import { formLayoutSchema } from '#shared/forms/layout';
import type { AppDefinition, AppFormField } from '#shared/records/app';
import { TASK_OUTPUT_FORMATS } from '#shared/records/task';
import { LOGINS } from '#shared/redaction/logins';
import { withoutTypedKeys } from '#shared/redaction/typed-keys';

import { recordAudit } from '../../audit/audit';
import { withTransaction } from '../../database/client';
import { appFormRepo } from '../../database/repos/app-form-repo';
import { requireWorkflow } from '../../records/read-workflow';
import {
  type BundledWorkflows,
  bundledTemplateSchema,
} from '../../workflows/promotion/bundled-workflows';
import {
  type Installation,
  installedId,
  installWorkflows,
} from '../../workflows/promotion/install-workflows';
import { checkedWorkflows, collectWorkflows } from '../../workflows/promotion/workflow-bundle';
import { appService } from '../app-service';
import { checkedForm } from '../forms/form-checks';
import { formService } from '../forms/form-service';

const KIND = 'orvane-app-bundle';

/** An app as a file: the bundle of its workflow, with a form. */
export interface AppBundle extends BundledWorkflows {
  readonly app: BundledApp;
  readonly form: BundledForm | null;
}

type HttpAction = NonNullable<AppFormField['httpAction']>;
type BundledApp = z.infer<typeof appSchema>;
type BundledForm = z.infer<typeof formSchema>;

const appSchema = z.object({
  name: z.string().min(1),
  description: z.string().default(''),
  previewMode: z.enum(['default', 'none', 'result']).optional(),
  previewFormat: z.enum(TASK_OUTPUT_FORMATS).optional(),
});

/** Catalogs had other settings once. */
const bundledFieldSchema = appFieldSchema.extend({
  catalog: z.unknown().transform(normalizeCatalogConfig).optional(),
});

const formSchema = z.object({
  name: z.string().min(1),
  description: z.string().default(''),
  fields: z.array(bundledFieldSchema),
  layout: formLayoutSchema,
});

/**
 * Both versions pass here, though only version 2 is written. Form and template may be null but
 * must be present, while templates and workflows may be absent and become empty lists. An unknown
 * workflow may also be null, so the reader has to test for that itself.
 */
const bundleSchema = z.object({
  kind: z.literal(KIND),
  version: z.union([z.literal(1), z.literal(2)]),
  exportedAt: z.string(),
  app: appSchema,
  form: formSchema.nullable(),
  templates: z.array(bundledTemplateSchema).default([]),
  /** The only template of the first version. */
  template: bundledTemplateSchema.omit({ id: true }).nullable(),
  workflow: z.unknown(),
  workflows: z.array(z.unknown()).default([]),
});

/** The bundle as the text of a file. Fails with what is missing when no one could import it. */
export function writeAppBundle(app: AppDefinition): string {
  const { name, description, previewMode, previewFormat, formFields: fields } = app;
  const linked = app.formId ? appFormRepo.get(app.formId) : null;
  // An app without fields gives false here, which becomes null in the bundle. With fields but no
  // linked form, an app called Offer gets a form called "Offer form" with the app's description.
  // Fields and layout come from the app, even when a form is linked.
  const form = fields.length > 0 && {
    name: linked?.name ?? `${name} form`,
    description: linked?.description ?? description,
    fields: fields.map(withoutKeys),
    layout: app.formLayout,
  };
  if (form) checkedForm(form);
  // The template key has to be written even as null, because the schema does not let it be absent.
  const bundle = {
    kind: KIND,
    version: 2,
    exportedAt: new Date().toISOString(),
    app: { name, description, previewMode, previewFormat },
    form: form || null,
    template: null,
    ...collectWorkflows(requireWorkflow(app.workflowId), 'app bundle'),
  };
  // The result is dropped: the call is here to throw during the export, before there is a file
  // that the import would turn down.
  readAppBundle(bundle);
  // Whoever gets the file sets the logins of its addresses anew.
  return JSON.stringify(bundle, null, 2).replace(LOGINS, '');
}

/** The field without the keys that somebody has typed into its requests, and without preset passwords. */
function withoutKeys({ catalog, httpAction, ...given }: AppFormField): AppFormField {
  // Catalog and httpAction were taken out of the parameter, so they return only through the
  // cleaned copies below.
  const field = withoutPasswords(given);
  const { defaultSource } = field;
  const cleanRequest = <Request extends Pick<HttpAction, 'headers' | 'params'>>(
    request: Request,
  ): Request => ({
    ...request,
    headers: request.headers && withoutTypedKeys(request.headers),
    params: request.params && withoutTypedKeys(request.params),
  });
  // A preset can also sit in defaultSource, under "value", so the field is passed with that key.
  // The replaced entries must be spread after the original ones, or the secret would win.
  return {
    ...field,
    ...(defaultSource && {
      defaultSource: {
        ...defaultSource,
        ...replaceSecrets([{ ...field, key: 'value' }], defaultSource, () => ''),
      },
    }),
    ...(catalog && { catalog: { ...catalog, source: cleanRequest(catalog.source) } }),
    ...(httpAction && { httpAction: cleanRequest(httpAction) }),
  };
}

/** Whoever set them sees dots, and would not know that they travel. */
const withoutPasswords = <Field extends AnyFormField>(field: Field): Field => ({
  ...field,
  ...replaceSecrets([{ ...field, key: 'defaultValue' }], field, () => ''),
  ...(field.itemFields && { itemFields: field.itemFields.map(withoutPasswords) }),
});

/** The bundle in a value from outside, checked in every respect. */
export function readAppBundle(value: unknown): AppBundle {
  const { data, error } = bundleSchema.safeParse(value);
  if (!data) {
    // Only the first issue is told. An empty app name gives the place "app.name"; a value that is
    // no object has an empty path, which is told as "root".
    const [issue] = error.issues;
    const place = issue?.path.join('.') || 'root';
    throw new Error(`Not a valid Orvane app bundle${issue ? `: ${place} ${issue.message}` : '.'}`);
  }
  const { app, form, template, workflow, workflows } = data;
  if (workflow == null) throw new Error('The bundle does not contain a workflow to run.');
  // The single template has no id in its schema, so it gets one to fit the list. It counts only
  // when the list is empty.
  const only = template ? [{ id: '', ...template }] : [];
  const templates = data.templates.length > 0 ? data.templates : only;
  return { app, form, ...checkedWorkflows({ workflow, workflows, templates }, 'app bundle') };
}

/** Stores the app with all that it needs, or nothing. */
export const installAppBundle = (bundle: AppBundle, installation: Installation): AppDefinition =>
  withTransaction(() => {
    const { suffix, marketplaceItem, existingId } = installation;
    const { app, form } = bundle;
    // Workflows and form are stored before the app, which needs the id of the one and the id and
    // fields of the other.
    const workflow = installWorkflows(bundle, { suffix, marketplaceItem });
    const storedForm =
      form &&
      formService.save({
        ...form,
        id: installedId('form', form.name, installation),
        name: `${form.name} ${suffix}`,
      });
    // An existingId takes the place of the derived id for the app, but not for the form. With the
    // suffix "(2)", Offer is stored as "Offer (2)". Without a form, formId and formFields are
    // undefined.
    const installed = appService.save(
      {
        ...app,
        id: existingId ?? installedId('app', app.name, installation),
        name: `${app.name} ${suffix}`,
        workflowId: workflow.id,
        formId: storedForm?.id,
        formFields: storedForm?.fields,
        enabled: true,
      },
      { byMarketplace: marketplaceItem !== undefined },
    );
    recordAudit({ action: 'App Imported', newValue: { name: app.name } });
    return installed;
  });
