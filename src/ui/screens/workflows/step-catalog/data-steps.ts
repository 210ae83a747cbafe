/*
 * Describes the steps that shape data on its way through a run: they fill templates, export and
 * read documents, classify and extract, check, filter and compare values, and keep them under
 * names. The descriptions are plain data, built once when the module loads. Fields that recur are
 * constants or come from the shared helpers, and two small functions build presets whose inputs
 * are already filled in. Names tie the steps together: what one step keeps under a result key, a
 * later one refers to as a path below results.
 */
import { resultKeyField, yesNoField } from './shared-fields';
import type { StepDescription, StepFieldDescriptor, StepPreset } from './step-entry';

/**
 * DOCUMENT_CLASSIFY and STRUCTURED_EXTRACT share this object, so both ask for their text in the
 * same words. It is not marked as required, because a blank value has a meaning of its own here,
 * and requiring text would take that choice away. Its key is the same as that of dataSource, so
 * one step can hold either of the two but not both.
 */
const textSource: StepFieldDescriptor = {
  key: 'source',
  label: 'Text',
  kind: 'textarea',
  placeholder: '{{ input.message }}',
  help: 'Leave blank to use the message and the files that started the run.',
};

/**
 * DATA_VALIDATE uses this as it is. TABLE_TRANSFORM spreads it into a new object with another help
 * text: the later help wins, key, required and placeholder carry over, and this constant stays
 * unchanged. A property added here therefore reaches both steps. Unlike textSource it offers no
 * fallback for a blank value, hence required. The placeholder is a bare path without braces, and
 * points at what the preset 'message-facts' keeps under extractedData.
 */
const dataSource: StepFieldDescriptor = {
  key: 'source',
  label: 'Data',
  kind: 'text',
  required: true,
  placeholder: 'results.extractedData',
  help: 'What an earlier step has found.',
};

/**
 * Builds a preset for STRUCTURED_EXTRACT. The example becomes indented JSON text, because the
 * schema field is a textarea: { title: '', summary: '', items: [] } turns into five lines, braces
 * included. Its empty values show the shape that is wanted: '' for text, 0 for a number such as
 * total, [] for a list. A property set to undefined would vanish, as JSON.stringify leaves it out.
 * With outputKey a preset chooses its own result name, so the invoice preset uses invoice and not
 * extractedData.
 */
const extraction = (
  id: string,
  label: string,
  description: string,
  outputKey: string,
  example: object,
): StepPreset => ({
  id,
  label,
  description,
  descriptionTemplate: description,
  inputs: { schema: JSON.stringify(example, null, 2), outputKey },
});

/**
 * Builds a preset for TEMPLATE_RENDER. The format is fixed, so the template passed in has to be
 * Markdown. The result key is fixed too, and the placeholder of DOCUMENT_EXPORT refers to it as
 * results.renderedTemplate, so the two names have to change together. Nothing is filled in at this
 * point: '# {{ task.name }}' goes into the preset with its braces.
 */
const documentFile = (
  id: string,
  label: string,
  description: string,
  template: string,
): StepPreset => ({
  id,
  label,
  description,
  descriptionTemplate: description,
  inputs: { template, format: 'markdown', outputKey: 'renderedTemplate' },
});

/**
 * The keys in the inputs of a preset have to match the keys of the fields that they fill, as
 * categories and schema do. Categories are written one a line, with the name before the colon:
 * 'invoice: a bill to pay' gives the kind invoice. yesNoField gets 'true' or 'false' first, then
 * the words for yes and after them those for no, so yes in failOnInvalid reads 'Fail the step'.
 * Each resultKeyField in this list gets a different name, which keeps the results of different
 * steps apart.
 */
export const dataSteps: readonly StepDescription[] = [
  {
    type: 'TEMPLATE_RENDER',
    description: 'Fills the results of the run into a text, a page or a table.',
    icon: 'layout',
    presets: [
      documentFile(
        'report',
        'Report',
        'A page with a title and the request that it answers.',
        '# {{ task.name }}\n\n{{ input.message }}\n',
      ),
      documentFile(
        'letter',
        'Letter or e-mail',
        'A greeting, the text and a closing line.',
        'Hello,\n\n{{ input.message }}\n\nKind regards\n',
      ),
    ],
  },
  {
    type: 'DOCUMENT_EXPORT',
    description: 'Turns a text into a PDF, Word, Excel or PowerPoint file.',
    icon: 'file-text',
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
  {
    type: 'PDF_ANALYSIS',
    description: 'Reads the text of a PDF file.',
    icon: 'file',
    inputs: [
      {
        key: 'pdfPath',
        label: 'PDF file',
        kind: 'text',
        placeholder: 'docs/contract.pdf',
        help: 'Leave blank to read the first PDF that was attached to the run.',
      },
      { key: 'maxPages', label: 'Most pages', kind: 'text', placeholder: '20' },
      { key: 'maxChars', label: 'Most characters', kind: 'text' },
    ],
  },
  {
    type: 'DOCUMENT_CLASSIFY',
    description: 'Has an agent say what kind of document or message it is.',
    icon: 'folder',
    presets: [
      {
        id: 'office-documents',
        label: 'Office documents',
        description: 'Tells invoices, contracts, applications and letters apart.',
        descriptionTemplate: 'Sorts documents by kind.',
        inputs: {
          categories:
            'invoice: a bill to pay\ncontract: an agreement between parties\napplication: somebody applies for a job\nletter: any other message',
        },
      },
      {
        id: 'customer-messages',
        label: 'Customer messages',
        description: 'Tells questions, complaints and orders apart.',
        descriptionTemplate: 'Sorts messages of customers.',
        inputs: {
          categories:
            'question: asks for information\ncomplaint: something went wrong\norder: wants to buy something\nother: none of these',
        },
      },
    ],
    inputs: [
      {
        key: 'categories',
        label: 'Kinds',
        kind: 'textarea',
        required: true,
        placeholder: 'invoice: a bill to pay\ncontract: a signed agreement',
        help: 'At least two, one a line: a short name, a colon, and what belongs there.',
      },
      textSource,
      resultKeyField('documentClass'),
    ],
  },
  {
    type: 'STRUCTURED_EXTRACT',
    description: 'Has an agent find certain facts in a text and put them into fields.',
    icon: 'filter',
    presets: [
      extraction(
        'message-facts',
        'Title and main points',
        'What a text is about, as fields.',
        'extractedData',
        { title: '', summary: '', items: [] },
      ),
      extraction('invoice-facts', 'Invoice', 'Who wants how much money, and by when.', 'invoice', {
        supplier: '',
        invoiceNumber: '',
        total: 0,
        currency: '',
        dueDate: '',
      }),
      extraction('contact-facts', 'Contact', 'Name and addresses of a person.', 'contact', {
        name: '',
        company: '',
        email: '',
        phone: '',
      }),
    ],
    inputs: [
      {
        key: 'schema',
        label: 'Fields to fill (JSON)',
        kind: 'textarea',
        required: true,
        placeholder: '{ "title": "", "summary": "" }',
        help: 'An example with every field that you want, or a JSON Schema.',
      },
      textSource,
      resultKeyField('extractedData'),
    ],
  },
  {
    type: 'DATA_MAPPING',
    description: 'Picks values from earlier steps and gives them new names.',
    icon: 'columns',
  },
  {
    type: 'DATA_VALIDATE',
    description: 'Checks that nothing important is missing before the run goes on.',
    icon: 'checklist',
    inputs: [
      dataSource,
      {
        key: 'requiredFields',
        label: 'Fields that must be there',
        kind: 'textarea',
        placeholder: 'title\nauthor.name',
        help: 'One a line.',
      },
      yesNoField('failOnInvalid', 'When something is missing', [
        'true',
        'Fail the step',
        'Report it and go on',
      ]),
      resultKeyField('validation'),
    ],
  },
  {
    type: 'TABLE_TRANSFORM',
    description: 'Filters, sorts and shortens a list or a table.',
    icon: 'table',
    inputs: [
      { ...dataSource, help: 'A list that an earlier step has found, or CSV text.' },
      {
        key: 'filterField',
        label: 'Keep rows whose column',
        kind: 'text',
        placeholder: 'status',
      },
      { key: 'filterContains', label: 'Contains', kind: 'text', placeholder: 'open' },
      { key: 'sortBy', label: 'Sort by column', kind: 'text', placeholder: 'date' },
      {
        key: 'sortDir',
        label: 'Order',
        kind: 'select',
        options: ['asc', 'desc'],
        optionLabels: ['Smallest first', 'Largest first'],
      },
      {
        key: 'columns',
        label: 'Columns to keep',
        kind: 'text',
        placeholder: 'name, date, total',
        help: 'Leave blank to keep all.',
      },
      { key: 'limit', label: 'Most rows', kind: 'text', placeholder: '50' },
      resultKeyField('table'),
    ],
  },
  {
    type: 'DOCUMENT_COMPARE',
    description: 'Shows what changed between two versions of a text.',
    icon: 'copy',
    inputs: [
      {
        key: 'before',
        label: 'Earlier version',
        kind: 'textarea',
        required: true,
        placeholder: '{{ input.params.previousText }}',
      },
      {
        key: 'after',
        label: 'New version',
        kind: 'textarea',
        required: true,
        placeholder: '{{ input.message }}',
      },
      resultKeyField('documentDiff'),
    ],
  },
  {
    type: 'QR_CODE',
    description: 'Makes a QR code from an address or any other text.',
    icon: 'grid',
    inputs: [
      {
        key: 'data',
        label: 'Address or text',
        kind: 'textarea',
        required: true,
        placeholder: 'https://example.com',
      },
      {
        key: 'format',
        label: 'File type',
        kind: 'select',
        options: ['png', 'svg'],
        optionLabels: ['PNG', 'SVG'],
      },
      {
        key: 'outputPath',
        label: 'Also save as a file',
        kind: 'text',
        placeholder: 'codes/website.png',
      },
      resultKeyField('qrCode'),
      { key: 'size', label: 'Width in pixels', kind: 'text', placeholder: '600', section: 'Look' },
      { key: 'margin', label: 'Margin', kind: 'text', placeholder: '2', section: 'Look' },
      {
        key: 'darkColor',
        label: 'Colour of the code',
        kind: 'text',
        placeholder: '#0d1117',
        section: 'Look',
      },
      {
        key: 'lightColor',
        label: 'Background',
        kind: 'text',
        placeholder: '#ffffff',
        section: 'Look',
      },
    ],
  },
  {
    type: 'VARIABLE_SET',
    description: 'Keeps a value under a name, for later steps.',
    icon: 'bookmark',
    inputs: [
      {
        key: 'key',
        label: 'Name',
        kind: 'identifier',
        required: true,
        placeholder: 'customerName',
      },
      {
        key: 'value',
        label: 'Value',
        kind: 'textarea',
        placeholder: '{{ input.params.customer }}',
      },
    ],
  },
];
