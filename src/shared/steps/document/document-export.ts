/*
 * Declares the facts of a step that turns a text into a PDF, Word, Excel or PowerPoint file and
 * publishes the path of that file. Two inputs steer the conversion: `sourceFormat` says how the
 * content is written and `exportAs` which file comes out. By default the content is the result
 * `renderedTemplate`, so the step follows naturally on one that renders a template.
 */
import { option, rules } from '#shared/steps/input-rules';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The allowed formats are written out separately for the validation, for the models (as
 * 'pdf|docx|xlsx|pptx') and for the editor's select, so a new one has to be added to each. In the
 * selects, `optionLabels` pairs with `options` by position: 'docx' is second and shows as "Word".
 * No validation rule asks for `source` or `outputPath`, which fits the editor's help on leaving
 * them blank.
 */
export const facts: StepFacts = {
  contract: {
    type: 'DOCUMENT_EXPORT',
    title: 'Document Export',
    category: 'data',
    description: 'Exports Markdown/HTML into PDF, DOCX, XLSX, or PPTX files.',
    inputs: {
      source: '{{ results.renderedTemplate }}',
      exportAs: 'pdf',
      outputPath: 'reports/output.pdf',
    },
    requiredInputs: [],
    outputs: [
      {
        key: 'exportedDocument',
        type: 'string',
        description: 'File path of the exported document',
      },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  capability: 'write exported documents to the workspace',
  draftName: 'Export Document',
  spellings: ['DOCUMENTEXPORT', 'EXPORTDOCUMENT', 'EXPORT'],
  namesItsResult: true,
  resultKeys: byResultKey('exportedDocument'),
  validate: rules(
    'Document export',
    option('sourceFormat', 'markdown', 'html', 'text', 'json'),
    option('exportAs', 'pdf', 'docx', 'xlsx', 'pptx'),
  ),
  minimumSeconds: 180,
  defaultInputs: {
    source: '{{ results.renderedTemplate }}',
    sourceFormat: 'markdown',
    exportAs: 'pdf',
  },
  forModels: {
    does: 'export rendered content',
    inputs: {
      source: '{{ results.renderedTemplate }}',
      sourceFormat: 'markdown|html|text|json',
      exportAs: 'pdf|docx|xlsx|pptx',
      title: 'Report',
      outputPath: 'reports/output.pdf',
    },
  },
  editor: {
    group: 'data',
    description: 'Turns a text into a PDF, Word, Excel or PowerPoint file.',
    icon: 'file-text',
    alsoFoundAs: 'pdf, word, excel, powerpoint, docx, xlsx, save a file, print',
    inputs: [
      {
        key: 'source',
        label: 'Content',
        kind: 'textarea',
        placeholder: '{{ results.renderedTemplate }}',
        help: 'Leave blank to use the text of the last "Render Template" step.',
      },
      {
        key: 'exportAs',
        label: 'File type',
        kind: 'select',
        options: ['pdf', 'docx', 'xlsx', 'pptx'],
        optionLabels: ['PDF', 'Word', 'Excel', 'PowerPoint'],
      },
      {
        key: 'sourceFormat',
        label: 'Content is written as',
        kind: 'select',
        options: ['markdown', 'html', 'text', 'json'],
        optionLabels: ['Markdown', 'HTML', 'Plain text', 'JSON'],
      },
      { key: 'title', label: 'Title', kind: 'text', placeholder: 'Weekly report' },
      {
        key: 'outputPath',
        label: 'Save as',
        kind: 'text',
        placeholder: 'reports/weekly.pdf',
        help: 'Leave blank to name the file after its title.',
      },
    ],
  },
};
