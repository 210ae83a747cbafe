import { fault, rules } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { parseJson } from '#shared/workflow/json-value';
import { stringInput } from '#shared/workflow/step-inputs';

export const structuredExtractStep: StepFacts = {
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
  comesLater: true,
  draftName: 'Extract JSON',
  spellings: ['EXTRACTJSON', 'STRUCTUREDEXTRACT', 'EXTRACTFIELDS', 'DATAEXTRACT'],
  namesItsResult: true,
  resultKeys: byOutputKey('extractedData'),
  validate: rules(
    'Structured Extract',
    fault((step) => {
      const schema = stringInput(step, 'schema');
      if (!schema) return 'requires a schema or JSON example.';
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
};
