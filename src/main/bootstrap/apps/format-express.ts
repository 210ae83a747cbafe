/*
 * Builds the Format Express app: a form with three inputs, a split layout and a workflow of one
 * template step. A submitted value travels by field key: the keys source, format and indent are
 * read as input.params.source and so on by the formatDocument call, so renaming a key means
 * changing that template too. Each field also names the section input, which has to match the id
 * in the layout. The helpers below are constants that formatExpressApp reads when it is called, so
 * it can be called only once the module has finished loading.
 */
import type { AppFormField, FormLayout } from '#shared/records/app';

import type { BuiltInApp } from '../built-in-app';
import { FORMAT_EXPRESS } from '../built-in-ids';
import { documentWorkflow } from './document-workflow';
import { formField } from './form-field';

/** Lays out a pasted document, or names the line to mend. */
export const formatExpressApp = (): BuiltInApp => ({
  id: FORMAT_EXPRESS.id,
  formId: FORMAT_EXPRESS.formId,
  name: 'Format Express',
  description:
    'Paste JSON, XML, HTML or SQL and read it back laid out — or find out exactly which line stops it being valid. Runs locally, needs no Agent, and nothing is sent anywhere.',
  formDescription: 'Paste a document and choose how to read it.',
  category: 'Developer Tools',
  previewMode: 'result',
  previewFormat: 'text',
  fields: formatExpressFormFields(),
  layout: formatExpressFormLayout(),
  workflow: documentWorkflow(
    FORMAT_EXPRESS.workflowId,
    'Format Express',
    'Lays out a pasted JSON, XML, HTML or SQL document, or says exactly where it stops being valid.',
    'Format the document',
    {
      template: '{{ formatDocument input.params.source input.params.format input.params.indent }}',
      outputKey: 'formatted',
      outputPath: 'formatted.txt',
    },
  ),
});

/**
 * Keys are the submitted values and the texts beside them are the labels. The format field takes
 * both lists from this one object, so json and JSON stay at the same position; a new entry appears
 * in the select, but formatDocument has to know its key as well.
 */
const FORMATS = {
  auto: 'Detect automatically',
  json: 'JSON',
  xml: 'XML',
  html: 'HTML',
  sql: 'SQL',
};

const formatExpressFormFields = (): AppFormField[] => [
  formField('field-source', 'source', 'Paste your document', 'textarea', {
    required: true,
    section: 'input',
    rows: 18,
    placeholder: 'Paste JSON, XML, HTML or SQL here…',
    helpText: 'Left as you pasted it — nothing is sent anywhere.',
  }),
  formField('field-format', 'format', 'Format', 'select', {
    required: true,
    width: 'half',
    section: 'input',
    options: Object.keys(FORMATS),
    optionLabels: Object.values(FORMATS),
    defaultValue: 'auto',
    helpText: 'Detection reads the first characters. Choose one explicitly when it guesses wrong.',
  }),
  indentField(),
];

/**
 * Exported so that other forms can offer the same choice. The values are strings, so the template
 * receives '2' and not the number 2.
 */
export const indentField = () =>
  formField('field-indent', 'indent', 'Indent', 'select', {
    required: true,
    width: 'half',
    section: 'input',
    options: ['2', '4', '8'],
    defaultValue: '2',
    helpText: 'Spaces per level.',
  });

const formatExpressFormLayout = (): FormLayout => ({
  schemaVersion: 2,
  mode: 'split',
  orientation: 'vertical',
  submitLabel: 'Format',
  spacing: 'comfortable',
  resultPanel: {
    title: 'Result',
    keepOpenOnRun: true,
    allowCopy: true,
    emptyMessage:
      'Paste a document and press Format. The result appears here, beside what you typed.',
  },
  sections: [
    {
      id: 'input',
      title: 'Input',
      description:
        'Paste JSON, XML, HTML or SQL. If it will not parse, the result says which line to look at.',
      appearance: 'plain',
    },
  ],
});
