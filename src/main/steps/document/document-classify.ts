/*
 * Asks a model to put a text into one of the categories that the user lists, one per line, and
 * publishes the choice with a confidence and a reason. The reply is not taken at its word: the
 * category must be in the list, the confidence is forced into 0 to 1 and the reason is cut.
 * Nothing is published if the category does not match.
 */
import { NonRetryableError } from '#shared/errors';
import { splitAtColon } from '#shared/steps/input-rules';
import { parseJson, plainText, recordOf } from '#shared/workflow/json-value';

import { stepOutputKey } from '../../step-kit/result-keys';
import { stepGateway } from '../../step-kit/step-gateway';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { stripCodeFences } from '../support/code-fences';
import { sourceForModel } from '../support/source-text';

const INSTRUCTION =
  'Classify the document into exactly one configured category. Return ONLY compact JSON: {"category":"key","confidence":0.0,"reason":"short reason"}.';
const LONGEST_REASON = 500;

/** Has a model sort a text into one of the user's categories. */
export const handler: StepHandler = {
  type: 'DOCUMENT_CLASSIFY',
  async execute(step, context) {
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const source = sourceForModel('Document Classifier', inputs, context);
    // "Invoice: bills: to pay" gives the key "Invoice" and the description "bills: to pay". Lines
    // without a key are dropped.
    const categories = inputs
      .text('categories')
      .split('\n')
      .map(splitAtColon)
      .filter(([key]) => key);
    // The setting would be just as empty on another attempt, so this failure is final.
    if (categories.length === 0) {
      throw new NonRetryableError('Document Classifier requires categories, one per line.');
    }

    // A category without a description is described by its own key: "- report: report".
    const choices = categories.map(([key, description]) => `- ${key}: ${description || key}`);
    const reply = await stepGateway(inputs, context).chat([
      { role: 'system', content: INSTRUCTION },
      {
        role: 'user',
        content: `Categories:\n${choices.join('\n')}\n\nDocument:\n${source}`,
      },
    ]);
    // A reply in prose yields no category, so it ends below as "(empty)".
    const answer = recordOf(parseJson(stripCodeFences(reply)));
    const named = plainText(answer.category).trim();
    // Case is ignored, but the user's spelling is kept: "INVOICE" finds "Invoice". Of keys that
    // differ only in case, the first wins.
    const [category] = categories.find(([key]) => key.toLowerCase() === named.toLowerCase()) ?? [];
    // An ordinary error, since a model may answer differently when asked again.
    if (category === undefined) {
      const keys = categories.map(([key]) => key).join(', ');
      throw new Error(
        `Document Classifier returned unsupported category "${named || '(empty)'}". Expected one of: ${keys}.`,
      );
    }
    // "1.7" becomes 1, a negative number 0, and a missing or unreadable one 0 as well.
    const confidence = Math.min(1, Math.max(0, Number(answer.confidence) || 0));
    const reason = plainText(answer.reason).slice(0, LONGEST_REASON);
    const key = stepOutputKey(step, 'documentClass');
    bag.results[key] = { category, confidence, reason };
    bag.results[`${key}Category`] = category;
    log.info(`Document classified as "${category}" (${Math.round(confidence * 100)}%).`);
  },
  summary: (settings) => ({
    source: settings.shown('source', 'input message + attachments'),
    categories: `${settings.lines('categories').filter(Boolean).length} configured`,
    outputKey: settings.key('outputKey', 'documentClass'),
  }),
};
