import type { NestedFormField } from '#shared/forms/field';
import { fieldTypeFacts } from '#shared/forms/field-types';
import type { AppFormField } from '#shared/records/app';

import type { AppInEditor } from './read-app';
import type { FormInEditor } from './read-form';
import type { TemplateInEditor } from './read-template';

// What a model gets to see of the record that it is to change: no secrets, and nothing that it has no
// use for.

function shownField(field: AppFormField | NestedFormField): object {
  const { defaultValue, itemFields, ...shown } = field;
  const isSecret = fieldTypeFacts(field.type).show === 'dots';
  return {
    ...shown,
    // Requests may carry a key to their address.
    httpAction: undefined,
    widgetConfig: undefined,
    ...(!isSecret && { defaultValue }),
    ...(itemFields && { itemFields: itemFields.map(shownField) }),
  };
}

export const shownForm = ({ id, name, description, fields = [], layout }: FormInEditor) => ({
  id,
  name,
  description,
  fields: fields.map(shownField),
  layout,
});

export const shownTemplate = ({ id, name, description, template }: TemplateInEditor) => ({
  id,
  name,
  description,
  template,
});

export const shownApp = ({ formFields = [], ...app }: AppInEditor) => ({
  ...app,
  formLayout: undefined,
  formFields: formFields.map(shownField),
});
