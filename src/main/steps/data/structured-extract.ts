/*
 * Sends a source text and a JSON schema or example to a chat model and stores the parsed reply
 * under the step's output key. The schema is parsed before the call, so an unreadable one costs no
 * request. The reply loses its code fences, is parsed and then has its shape checked, and only a
 * value without problems reaches the results.
 */
import { NonRetryableError } from '#shared/errors';
import { parseJson } from '#shared/workflow/json-value';

import { safeJson } from '../../step-kit/input-values';
import { stepOutputKey } from '../../step-kit/result-keys';
import { stepGateway } from '../../step-kit/step-gateway';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { stripCodeFences } from '../support/code-fences';
import { sourceForModel } from '../support/source-text';
import { validateStructuredShape } from './structured-shape';

const INSTRUCTION =
  'Extract structured data from the source. Return ONLY valid JSON matching the requested schema/example. Use null for unknown values. Do not include markdown fences or commentary.';
const MOST_TOLD = 5;

/** Has a model put what a text says into fields, and checks that all of them are there. */
export const handler: StepHandler = {
  type: 'STRUCTURED_EXTRACT',
  async execute(step, context) {
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const source = sourceForModel('Structured Extract', inputs, context);
    const schemaText = inputs.jsonText('schema');
    if (!schemaText) {
      throw new NonRetryableError('Structured Extract requires a JSON schema/example.');
    }
    const schema = parseJson(schemaText);
    if (schema === undefined) {
      throw new NonRetryableError('Structured Extract schema/example must be valid JSON.');
    }

    // The model gets the schema as text, while the check below works on the parsed form.
    const reply = await stepGateway(inputs, context).chat([
      { role: 'system', content: INSTRUCTION },
      { role: 'user', content: `Schema/example:\n${schemaText}\n\nSource:\n${source}` },
    ]);
    const value = safeJson(stripCodeFences(reply));
    // A string means that the reply could not be read as JSON, as when prose comes before the
    // object.
    if (typeof value === 'string') {
      throw new Error('Structured Extract did not receive valid JSON from the AI provider.');
    }
    const problems = validateStructuredShape(value, schema);
    // The message names at most five problems: of eight, the last three are left out. This is a
    // plain Error, unlike the one for a bad schema, because the model may answer differently
    // another time.
    if (problems.length > 0) {
      throw new Error(
        `Structured Extract result does not match the requested schema: ${problems.slice(0, MOST_TOLD).join('; ')}`,
      );
    }
    const key = stepOutputKey(step, 'extractedData');
    bag.results[key] = value;
    log.info(`Structured data extracted into results.${key}.`);
  },
  summary: (settings) => ({
    source: settings.shown('source', 'input message + attachments'),
    schema: settings.shown('schema') ? 'configured' : 'missing',
    outputKey: settings.key('outputKey', 'extractedData'),
  }),
};
