import { APP_FIELD_WIDTHS } from '#shared/forms/field';
import { RENDER_TEMPLATE_FORMATS } from '#shared/steps/document/template-render-config';

import { PREVIEW_FORMATS, PREVIEW_MODES } from './read-app';

// The shapes that models are held to, where their provider can. A type of field is any text: the list
// of all types would crowd out the rest, and unknown ones become a text field.

export const text = { type: 'string' };
const flag = { type: 'boolean' };
/** Records whose shape the request shows. */
const anything = { type: 'array', items: { type: 'object' } };
const texts = { type: 'array', items: text };
export const oneOf = (values: readonly string[]) => ({ type: 'string', enum: values });
export const record = (properties: object, required: readonly string[] = []) => ({
  type: 'object',
  properties,
  ...(required.length > 0 && { required }),
});

export const CLARIFY_QUESTIONS_JSON_SCHEMA = record(
  {
    questions: {
      type: 'array',
      maxItems: 5,
      items: record(
        {
          id: text,
          label: text,
          hint: text,
          kind: oneOf(['text', 'textarea', 'select']),
          required: flag,
          options: texts,
        },
        ['id', 'label', 'kind'],
      ),
    },
  },
  ['questions'],
);

const FIELD = {
  id: text,
  key: text,
  label: text,
  type: text,
  required: flag,
  placeholder: text,
  helpText: text,
  options: texts,
  width: oneOf(APP_FIELD_WIDTHS),
  section: text,
  page: text,
};
const REQUIRED = ['key', 'label', 'type'];

/** A list of rows is nothing without the fields of a row. */
const FORM_FIELD_SCHEMA = record(
  { ...FIELD, itemFields: { type: 'array', items: record(FIELD, REQUIRED) } },
  REQUIRED,
);

export const FORM_DEFINITION_JSON_SCHEMA = record(
  {
    name: text,
    description: text,
    fields: { type: 'array', maxItems: 120, items: FORM_FIELD_SCHEMA },
    layout: record({
      mode: oneOf(['default', 'stepper']),
      spacing: oneOf(['compact', 'comfortable', 'spacious']),
      labelPlacement: oneOf(['top', 'left']),
      sections: anything,
      pages: anything,
      rules: anything,
      calculations: anything,
    }),
  },
  ['name', 'fields'],
);

/** An invented format would make the wrong document, and nobody would see a failure. */
export const TEMPLATE_DEFINITION_JSON_SCHEMA = record(
  {
    name: text,
    description: text,
    template: record({ format: oneOf(RENDER_TEMPLATE_FORMATS), content: text }, [
      'format',
      'content',
    ]),
  },
  ['name', 'template'],
);

export const APP_BUNDLE_JSON_SCHEMA = record(
  {
    app: record(
      {
        name: text,
        description: text,
        icon: text,
        previewMode: oneOf(PREVIEW_MODES),
        previewFormat: oneOf(PREVIEW_FORMATS),
      },
      ['name'],
    ),
    form: { type: 'object' },
    workflow: { type: 'object' },
  },
  ['app', 'form', 'workflow'],
);

export const APP_SETTINGS_JSON_SCHEMA = record(
  {
    name: text,
    description: text,
    enabled: flag,
    previewMode: oneOf(PREVIEW_MODES),
    previewFormat: oneOf(PREVIEW_FORMATS),
    workflowId: text,
    formId: text,
    templateId: text,
  },
  ['name'],
);
