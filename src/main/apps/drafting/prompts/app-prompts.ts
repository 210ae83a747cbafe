/*
 * Builds the texts that ask a model to clarify, generate, change or repair an app. Example objects
 * are turned into JSON inside the prompts, so their values are read by a model as instructions and
 * are not run here. Generation and repair draw on the same list of steps, which means that a step
 * added to it is offered in both. Changing an app is narrower: it deals with the shell and not
 * with the content of the form or workflow. The prompt functions only put strings together;
 * sending them and reading the answers happens elsewhere.
 */
import type { CompatibilityIssue } from '#shared/apps/compatibility';
import type { GeneratedAppBundle } from '#shared/apps/generated-app';
import { APP_FIELD_WIDTHS } from '#shared/forms/field';
import { APP_FIELD_TYPES, type AppFieldType } from '#shared/forms/field-types';
import type { StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';

import {
  bullets,
  clarifyPrompt,
  json,
  MONEY_RULE,
  numbered,
  prompt,
  refinePrompt,
  section,
  TEMPLATE_SYNTAX,
} from './prompt-parts';

/** A form that nobody has looked at yet asks for nothing secret, and for nothing to be set up. */
const NOT_OFFERED: ReadonlySet<AppFieldType> = new Set([
  'password',
  'text-with-button',
  'api',
  'catalog',
  'diagram',
  'hidden',
]);

/**
 * One entry of the step catalogue. In the generation prompt `does` is taken out and becomes the
 * caption, and all the rest is printed as JSON below it: "QR_CODE: generates a QR code image",
 * then `{"type":"QR_CODE","name":"Make the QR code",...}`. A property added here therefore also
 * lands in the JSON that the model is told to imitate. Strings such as "fail|continue" list the
 * allowed choices and are no literal values.
 */
interface OfferedStep {
  readonly type: StepType;
  readonly does: string;
  readonly name: string;
  readonly inputs: object;
  readonly branches?: readonly object[];
}

/** These read and change a database of the user's, which the prompt lists. */
const databaseStep = (
  type: 'DATABASE_FETCH' | 'DATABASE_INSERT' | 'DATABASE_UPDATE' | 'DATABASE_SQL',
  name: string,
): OfferedStep => {
  // `forModels` is optional. For a step without it, `does` becomes an empty string and the spread
  // of undefined below gives `{}`, so the step is still listed, but without caption or inputs. The
  // texts come from the step's own definition, which keeps the prompt in line with it. This runs
  // while the module loads, because `OFFERED_STEPS` calls it.
  const { does = '', inputs } = STEPS[type].forModels ?? {};
  return { type, does, name, inputs: { ...inputs } };
};

/** What the workflow of a new app is made of. */
const OFFERED_STEPS: readonly OfferedStep[] = [
  {
    type: 'AI_TRANSFORM',
    does: 'AI generates or processes text',
    name: 'Write the summary',
    inputs: {
      systemPrompt: 'You are a professional writer.',
      prompt: 'Summarize: {{ input.params.notes }}',
      outputKey: 'summary',
    },
  },
  {
    type: 'TEMPLATE_RENDER',
    does: 'renders a handlebars template to HTML, Markdown or text',
    name: 'Render the report',
    inputs: {
      format: 'html',
      outputKey: 'reportHtml',
      outputPath: 'result.html',
      template: '<h1>{{ escapeHtml input.params.title }}</h1><div>{{ results.summary }}</div>',
    },
  },
  {
    type: 'DOCUMENT_EXPORT',
    does: 'converts rendered content to PDF, DOCX or XLSX, and gives its path as results.exportedDocument',
    name: 'Export the PDF',
    inputs: {
      source: '{{ results.reportHtml }}',
      sourceFormat: 'html',
      exportAs: 'pdf',
      title: 'Report',
      outputPath: 'output.pdf',
    },
  },
  {
    type: 'HTTP_REQUEST',
    does: 'calls an external REST API',
    name: 'Fetch the order',
    inputs: {
      method: 'GET',
      url: 'https://api.example.com/orders/{{ input.params.orderId }}',
      responseKey: 'order',
    },
  },
  {
    type: 'DATA_MAPPING',
    does: 'maps or combines values',
    name: 'Combine the names',
    inputs: {
      mappings: [
        { key: 'fullName', value: '{{ input.params.firstName }} {{ input.params.lastName }}' },
      ],
    },
  },
  {
    type: 'QR_CODE',
    does: 'generates a QR code image',
    name: 'Make the QR code',
    inputs: {
      data: '{{ input.params.url }}',
      format: 'png',
      size: '400',
      margin: '2',
      outputKey: 'qrCode',
      outputPath: 'qr.png',
    },
  },
  {
    type: 'EMAIL_SEND',
    does: 'sends an e-mail',
    name: 'Send the report',
    inputs: {
      to: '{{ input.params.email }}',
      subject: 'Your report',
      bodyFormat: 'html',
      body: '{{ results.reportHtml }}',
      attachments: '{{ results.exportedDocument }}, {{ join input.files }}',
    },
  },
  {
    type: 'HUMAN_APPROVAL',
    does: 'waits until the person who decides has approved, and ends the run on a no; with "onReject" "continue", later steps read results.approved. That person sees only the message',
    name: 'Ask for approval',
    inputs: {
      message: 'May {{ input.params.name }} buy "{{ input.params.title }}"?',
      timeoutMinutes: '1440',
      onReject: 'fail|continue',
    },
  },
  {
    type: 'CONDITION',
    does: 'runs the steps of one branch or those of the other. Operators are equals, notEquals, contains, greaterThan, lessThan, isEmpty, isNotEmpty, isTrue and isFalse',
    name: 'Is it expensive?',
    inputs: {},
    branches: [
      {
        kind: 'when',
        label: 'Yes',
        condition: {
          match: 'all|any',
          rules: [{ variable: 'input.params.amount', operator: 'greaterThan', value: '500' }],
        },
        steps: ['steps'],
      },
      { kind: 'else', label: 'No', steps: ['steps'] },
    ],
  },
  databaseStep('DATABASE_INSERT', 'Store the request'),
  databaseStep('DATABASE_FETCH', 'Find the customer'),
  databaseStep('DATABASE_UPDATE', 'Note the answer'),
  databaseStep('DATABASE_SQL', 'Sum up the orders'),
  {
    type: 'NOTIFICATION',
    does: 'desktop notification, always the last step',
    name: 'Say that it is done',
    inputs: { channels: ['desktop'], message: 'The report for {{ input.params.title }} is ready.' },
  },
];

/**
 * The shape of the answer, shown to the model as JSON. Texts such as "Three to five words" are
 * instructions in the place of values. The field types come from the shared list minus those in
 * `NOT_OFFERED`, so a newly added type is offered at once unless it is excluded there. `steps`
 * holds only a pointer to "the catalogue below", which is why this shape has to come before the
 * catalogue in the prompt. The preview settings show the HTML case, and the design rules name the
 * values for Markdown.
 */
const APP = {
  app: {
    name: 'Three to five words',
    description: 'One sentence that says what the app does.',
    previewMode: 'result',
    previewFormat: 'html',
  },
  form: {
    name: 'Form name',
    description: 'What the form asks for',
    fields: [
      {
        id: 'field-title',
        key: 'title',
        label: 'Title',
        type: APP_FIELD_TYPES.filter((type) => !NOT_OFFERED.has(type)).join('|'),
        required: true,
        width: APP_FIELD_WIDTHS.join('|'),
        placeholder: '',
        helpText: '',
        options: [],
      },
    ],
    layout: {
      schemaVersion: 2,
      mode: 'default',
      orientation: 'horizontal',
      accentColor: null,
      sections: [],
      pages: [],
      rules: [],
      calculations: [],
      spacing: 'comfortable',
      labelPlacement: 'top',
    },
  },
  workflow: {
    name: 'Workflow name',
    description: 'What the workflow does',
    steps: ['steps from the catalogue below'],
  },
};

/**
 * A worked example of repeating rows, whose two halves must agree. The template loops over
 * `lineItems`, the key of the field, and reads `description`, `quantity` and `unitPrice`, the keys
 * of its `itemFields`. Renaming a key in one half alone would teach the model a reference that
 * leads nowhere. The `map` marks all three item fields as required. The `{{else}}` inside the loop
 * covers an empty list with one row, and its colspan of 3 matches the three columns.
 */
const INVOICE = {
  field: {
    id: 'field-items',
    key: 'lineItems',
    label: 'Line items',
    type: 'array',
    required: true,
    initialItems: 1,
    itemFields: [
      { id: 'item-1', key: 'description', label: 'Description', type: 'text', width: 'half' },
      { id: 'item-2', key: 'quantity', label: 'Quantity', type: 'number', width: 'quarter' },
      { id: 'item-3', key: 'unitPrice', label: 'Unit price', type: 'decimal', width: 'quarter' },
    ].map((field) => ({ ...field, required: true })),
  },
  template:
    '<table>{{#each input.params.lineItems}}<tr><td>{{ escapeHtml this.description }}</td><td>{{ escapeHtml this.quantity }}</td><td>{{ number this.unitPrice 2 }}</td></tr>{{else}}<tr><td colspan="3">No items</td></tr>{{/each}}</table>',
};

/**
 * `surroundings` travels with the settings, while the request is a separate argument of
 * `clarifyPrompt`. The example shows a "select" question with its choices, since an output format
 * is picked from a known set. Its property names have to fit what `CLARIFY_QUESTIONS_JSON_SCHEMA`
 * accepts, because the answer is requested with that schema. Unlike the prompt for forms, this one
 * passes `mayBeComplete` as false.
 */
export const APP_CLARIFY_PROMPT = (request: string, surroundings = ''): string =>
  clarifyPrompt(
    {
      wanted: 'a complete Orvane "App", a user-facing form paired with an automated workflow,',
      topics: [
        'the data that the form collects (field names, types, options)',
        'external APIs or HTTP integrations (URLs, auth method)',
        'the final output format (PDF, HTML card, e-mail, notification)',
        'whether the result shows inline after the run',
        'conditional logic or routing',
      ],
      mayBeComplete: false,
      example: {
        id: 'output',
        label: 'In which format do you want the result?',
        kind: 'select',
        required: true,
        options: [
          'PDF document',
          'HTML result card',
          'E-mail notification',
          'Markdown report',
          'Plain text',
        ],
      },
      surroundings,
    },
    request,
  );

/** `surroundings` say what the user has that steps can use. */
export function APP_GEN_PROMPT(request: string, details = '', surroundings = ''): string {
  // The order of the parameters has to match the call in `draftWithAi`: prompt, details,
  // surroundings. All three are strings, so the compiler would not notice a swap. `surroundings`
  // goes in without `section`, so a heading for it must be part of its own text. The four database
  // steps stay in the catalogue even when the user has no database; the last design rule is what
  // tells the model to leave them out then. Rules and catalogue depend on each other, so removing
  // a step type also means checking the rules that name it.
  return prompt(
    'You generate complete, production-ready "App" bundles for the Orvane platform. Each is made of three parts: a form that users fill in, a workflow that processes it, and the metadata of the app.',
    section(
      'REQUIRED OUTPUT FORMAT',
      `Return one valid JSON object, without fences or commentary:\n${json(APP)}`,
    ),
    section(
      'STEP TYPE CATALOGUE',
      [
        'Use ONLY these step types, with exactly these input shapes:',
        ...OFFERED_STEPS.map(
          ({ does, ...step }) => `${step.type}: ${does}\n${JSON.stringify(step)}`,
        ),
      ].join('\n\n'),
    ),
    section(
      'TEMPLATE VARIABLE SYNTAX',
      [
        'The engine is handlebars-like. ONLY these forms are supported:',
        bullets([
          'Form values: `{{ input.params.fieldKey }}` (preferred; a bare `{{ fieldKey }}` also works)',
          "The output of an earlier step: `{{ results.outputKey }}`. The key must match a step's outputKey.",
          'The name of the task: `{{ task.name }}`',
          'The paths of files and pictures that somebody chose in the form: `{{ join input.files }}`, for the attachments of an e-mail. Documents cannot show these pictures. A "signature" is a typed name.',
          ...TEMPLATE_SYNTAX,
        ]),
      ].join('\n'),
    ),
    section(
      'REPEATING DATA (line items, rows, tasks, entries)',
      [
        'A document with repeating rows needs an "array" field that the template loops over. Never flatten repeating data into one textarea, and never invent a fixed number of numbered fields. Neither helpers nor calculations add up its rows: where a total is needed, a "decimal" field asks for it. An invoice, for example, has this field:',
        json(INVOICE.field),
        'and this template:',
        INVOICE.template,
      ].join('\n'),
    ),
    section(
      'DESIGN RULES',
      numbered([
        'The form fields cover all data that the steps need. There are no phantom variables.',
        'Steps run in their listed order, and refer only to form fields or to outputKeys of earlier steps.',
        'AI_TRANSFORM followed by TEMPLATE_RENDER gives rich visual output. Use it for any HTML or PDF result.',
        'In HTML, form values stand as `{{ escapeHtml input.params.fieldKey }}`, so that what users type stays text. Results that are HTML already stand as they are.',
        'HTML or PDF output sets previewMode "result" and previewFormat "html".',
        'Markdown output sets previewMode "result" and previewFormat "markdown".',
        'A NOTIFICATION step always comes last.',
        'When a document is needed, add DOCUMENT_EXPORT before NOTIFICATION.',
        'The form has 3 to 8 fields.',
        'Use the "stepper" layout only when the form has 6 or more fields that clearly group into pages.',
        'Step names are descriptive and professional.',
        MONEY_RULE,
        'What somebody else decides is no field of the form: whoever fills it in would decide. HUMAN_APPROVAL asks that person.',
        "Database steps need a connectionId, a table and columns from the list of the user's databases. Without a fitting one, leave them out, and say in the description of the app what is missing.",
      ]),
    ),
    surroundings,
    section('User-provided details:', details),
    section('User request', request),
  );
}

/**
 * Asks for the whole record because the answer of `refine` takes the place of the old one, and a
 * patch would lose the rest. The ids tie the app to its workflow, form and template, so they may
 * change only on an explicit wish: "call it Invoices" touches `name` alone, while "use my other
 * form" may change `formId`. The preview values are written out by hand here, so a new format has
 * to be added to this list too.
 */
export const APP_REFINE_PROMPT = (current: unknown, request: string): string =>
  refinePrompt(
    {
      noun: 'app',
      rules: [
        'Return the full updated app JSON, not a patch.',
        'Keep id, workflowId, formId, templateId, formFields and template, unless the user explicitly asks for another workflow, form or template.',
        'Change only details of the shell: name, description, enabled, previewMode, previewFormat, workflowId, formId, templateId.',
        'previewMode is one of "default", "none", "result".',
        'previewFormat is one of "auto", "html", "markdown", "text", "json".',
      ],
    },
    current,
    request,
  );

/**
 * Each issue becomes one bullet of its title and detail. The step list leaves out `does` and
 * `name`, and `JSON.stringify` drops an undefined `branches`, so CONDITION is the one entry that
 * shows branches. `slice(-1)` repeats just the last entry of `TEMPLATE_SYNTAX`; appending to that
 * shared list changes which rule appears here. The warnings about loops and features matter
 * because deleting the offending part would also make an issue disappear. The kinds of problem
 * under "HOW TO FIX THEM" are plain text, with no type linking them to the issue titles.
 */
export const APP_REPAIR_PROMPT = (
  request: string,
  bundle: GeneratedAppBundle,
  issues: readonly CompatibilityIssue[],
): string =>
  prompt(
    'The bundle below was generated for this request, but refers to things that will not exist when it runs. Fix ONLY those problems, and return the complete corrected bundle.',
    section('PROBLEMS TO FIX', bullets(issues.map(({ title, detail }) => `${title} — ${detail}`))),
    section(
      'HOW TO FIX THEM',
      bullets([
        'Unknown form field: add a form field with that key, or point the reference at a field that exists.',
        'Unknown workflow result: set the outputKey of an EARLIER step to that name, or refer to an outputKey that an earlier step really produces.',
        'Unknown template variable: use `{{ input.params.someFieldKey }}` for form input, or `{{ results.someOutputKey }}` for the output of an earlier step.',
        'Workflow schema mismatch, No workflow steps or Step cannot run: rebuild the workflow with only these step types: ' +
          OFFERED_STEPS.map(({ type, inputs, branches }) =>
            JSON.stringify({ type, inputs, branches }),
          ).join(', '),
      ]),
    ),
    section(
      'TEMPLATE RULES THAT STILL APPLY',
      bullets([
        'Values: `{{ input.params.fieldKey }}`, `{{ results.outputKey }}`, `{{ task.name }}`',
        'Loops: `{{#each listValue}}`, inside which `{{this}}`, `{{this.field}}` and `{{../outer}}` are valid. Never remove a loop to satisfy a fix.',
        'Conditions: `{{#if value}}`, `{{else}}` and `{{/if}}`',
        ...TEMPLATE_SYNTAX.slice(-1),
      ]),
    ),
    'Keep everything that already works: the name of the app, its description, the form fields that are fine, the overall shape of the workflow. Do not drop features to make the problems go away. A repeating table must stay a repeating table.',
    section('ORIGINAL REQUEST', request),
    section('BUNDLE TO CORRECT', JSON.stringify(bundle)),
  );
