import type { NestedFormField } from '#shared/forms/field';
import { type CurrentFormLayout, migrateFormSchema } from '#shared/forms/migrate';
import type {
  AppDefinition,
  AppFormDefinition,
  AppFormField,
  FormLayout,
} from '#shared/records/app';

/** What the editor changes: an app, and the form that belongs to it. */
export interface AppDraft {
  name: string;
  description: string;
  /** Empty while none is chosen. */
  workflowId: string;
  enabled: boolean;
  category: string | null;
  previewMode: AppDefinition['previewMode'];
  previewFormat: AppDefinition['previewFormat'];
  fields: AppFormField[];
  layout: CurrentFormLayout;
  /** When the app and its form were stored. Empty for a new app. */
  readonly updatedAt: string;
}

export const blankDraft = (workflowId: string): AppDraft => ({
  name: '',
  description: '',
  workflowId,
  enabled: true,
  category: null,
  previewMode: 'default',
  previewFormat: 'auto',
  ...migrateFormSchema(),
  updatedAt: '',
});

/** An app that has lost its form shows the fields that it keeps itself. */
export function draftOf(app: AppDefinition, form: AppFormDefinition | undefined): AppDraft {
  const { name, description, workflowId, enabled, category, previewMode, previewFormat } = app;
  return {
    name,
    description,
    workflowId,
    enabled,
    category,
    previewMode,
    previewFormat,
    ...editableForm(
      form?.fields.length ? form.fields : app.formFields,
      form?.layout ?? app.formLayout,
    ),
    updatedAt: `${app.updatedAt} ${form?.updatedAt ?? ''}`,
  };
}

/** Any form as the builder edits it: a fixed first value stands in `defaultValue` alone. */
export function editableForm(
  given: readonly AppFormField[],
  layout: FormLayout | null | undefined,
): Pick<AppDraft, 'fields' | 'layout'> {
  const form = migrateFormSchema(given, layout);
  const fields = form.fields.map(({ defaultSource, ...field }) => {
    if (defaultSource?.type !== 'static')
      return defaultSource ? { ...field, defaultSource } : field;
    return { ...field, defaultValue: defaultSource.value ?? field.defaultValue };
  });
  return { fields, layout: form.layout };
}

/** The form as it can be stored: what nobody has named is called what the editor calls it. */
export function storableForm({
  fields,
  layout,
}: Pick<AppDraft, 'fields' | 'layout'>): Pick<AppDraft, 'fields' | 'layout'> {
  const { submitLabel, ...rest } = layout;
  return {
    fields: fields.map(withLabel),
    layout: {
      ...rest,
      ...(submitLabel?.trim() && { submitLabel }),
      rules: numbered(layout.rules, 'Rule'),
      calculations: numbered(layout.calculations, 'Calculation'),
    },
  };
}

const withLabel = <Field extends NestedFormField>(field: Field): Field => ({
  ...field,
  label: field.label.trim() || 'Untitled field',
  ...(field.itemFields && { itemFields: field.itemFields.map(withLabel) }),
});

const numbered = <Part extends { readonly name: string }>(parts: readonly Part[], noun: string) =>
  parts.map((part, index) => (part.name.trim() ? part : { ...part, name: `${noun} ${index + 1}` }));
