/*
 * Renders a question, searches the knowledge base with it and stores the whole result under the
 * output key. The context text is stored once more under that key plus `Context`, for templates
 * that need nothing but the text. A search without hits is stored like any other and does not fail
 * the step.
 */
import { NonRetryableError } from '#shared/errors';

import { ragService } from '../../knowledge/rag-service';
import { stepOutputKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { documentFilter } from './document-filter';

const DEFAULT_HITS = 5;

/** Finds the passages of the knowledge base that fit a question. */
export const handler: StepHandler = {
  type: 'KNOWLEDGE_QUERY',
  async execute(step, context) {
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const query = inputs.text('query');
    if (!query) {
      throw new NonRetryableError(
        'Knowledge Query requires a query that resolves to non-empty text.',
      );
    }
    // `topK` goes before `k`, and 0 counts as not given: `topK` 0 with `k` 3 asks for 3 hits, and
    // 0 in both asks for 5.
    const k = inputs.number('topK') || inputs.number('k') || DEFAULT_HITS;
    const result = await ragService.query({ query, k, ...documentFilter(inputs) });
    const key = stepOutputKey(step, 'knowledge');
    bag.results[key] = result;
    bag.results[`${key}Context`] = result.context;
    log.info(`Knowledge query returned ${result.hits.length} hit(s) into results.${key}.`);
  },
  summary: (settings) => ({
    query: settings.shown('query'),
    tags: settings.shown('tags', 'any'),
    topK: settings.stored('topK', settings.stored('k', DEFAULT_HITS)),
    outputKey: settings.key('outputKey', 'knowledge'),
  }),
};
