/*
 * States in one `facts` object what the program knows of the STRUCTURED_EXTRACT step: its
 * contract, input check, defaults, hints for models and editor form. Nothing is extracted here;
 * the object is data, apart from the callback that checks the schema. A small helper builds the
 * editor's presets, so that each one carries its schema as text, the same form in which a user
 * types it.
 */
import { textSourceField } from '#shared/steps/data/source-fields';
import { resultKeyField } from '#shared/steps/editor-fields';
import { fault, rules } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepPreset } from '#shared/steps/step-editor';
import type { StepFacts } from '#shared/steps/step-facts';
import { parseJson } from '#shared/workflow/json-value';
import { stringInput } from '#shared/workflow/step-inputs';

/**
 * Builds a preset from an example object. The object becomes indented JSON text, because the
 * `schema` input is text and the check below parses it. The value types of the example survive:
 * `total: 0` stays a number in the text, while `supplier: ''` stays a string. The one description
 * serves both as the preset's own and as the template for the step's.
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
 * The name `extractedData` stands in the contract, the result keys, the defaults and the result
 * field of the editor, and these have to change together. Presets may name another result, as
 * `invoice` and `contact` do. Only `schema` is a required input; `source` may stay blank.
 */
export const facts: StepFacts = {
  contract: {
    type: 'STRUCTURED_EXTRACT',
    title: 'Structured Extract',
    category: 'data',
    description: 'Extracts valid structured JSON according to a schema.',
    inputs: {
      source: '{{ input.message }}',
      schema: '{"title": null, "summary": null}',
      outputKey: 'extractedData',
    },
    requiredInputs: ['schema'],
    outputs: [
      { key: 'extractedData', type: 'object', description: 'Extracted structured JSON object' },
    ],
  },
  destructive: false,
  taskStatus: 'ANALYZING',
  capability: 'send document content to configured AI providers',
  draftName: 'Extract JSON',
  spellings: ['EXTRACTJSON', 'STRUCTUREDEXTRACT', 'EXTRACTFIELDS', 'DATAEXTRACT'],
  namesItsResult: true,
  resultKeys: byOutputKey('extractedData'),
  validate: rules(
    'Structured Extract',
    fault((step) => {
      const schema = stringInput(step, 'schema');
      // This comes before the JSON check so that a blank schema gets a message of its own instead
      // of a complaint about bad JSON.
      if (!schema) return 'requires a schema or JSON example.';
      // A schema that holds `{{` passes unparsed, since its final text is not known before the
      // template is filled in. Other text has to parse: `{"title": null}` passes, `{title}` is
      // refused. The comparison is with `undefined` and not for truthiness, so valid JSON such as
      // `null` or `0` does not count as a parse failure.
      return schema.includes('{{') || parseJson(schema) !== undefined
        ? undefined
        : 'requires valid JSON in schema/example.';
    }),
  ),
  bareReferences: ['source'],
  agent: 'required',
  defaultInputs: {
    source: '{{ input.attachmentSummary }}\n{{ input.message }}',
    schema: '{"title": null, "summary": null, "items": []}',
    outputKey: 'extractedData',
  },
  forModels: {
    does: 'extract valid JSON from text or attachments using a schema or example',
    inputs: {
      source: '{{ input.files }}\n{{ input.message }}',
      schema: '{"title": "", "summary": "", "items": []}',
      outputKey: 'extractedData',
    },
    briefInputs: { source: '{{ input.message }}', schema: '{"title": ""}' },
  },
  editor: {
    group: 'data',
    description: 'Has an agent find certain facts in a text and put them into fields.',
    icon: 'filter',
    alsoFoundAs: 'read, find facts, invoice, fields, json',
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
      textSourceField,
      resultKeyField('extractedData'),
    ],
  },
};
