/*
 * Finds text that bears on a question, asks the model to answer from it and stores the answer with
 * its sources. The text comes from an earlier step, from selected documents or from a search, as
 * the retrieval mode says. Whether the answer counts as grounded is judged by that text, not by
 * the number of hits. Without any text, a strict step ends with a fixed answer, while an open one
 * still asks the model.
 */
import { NonRetryableError } from '#shared/errors';
import type { KnowledgeHit, RetrievalScope } from '#shared/records/knowledge';
import {
  clampTopK,
  parseKnowledgeIds,
  resolveRetrievalMode,
  validateRagAnswerStep,
} from '#shared/steps/knowledge/rag-step-config';
import type { JsonRecord } from '#shared/workflow/json-value';

import { knowledgeService } from '../../knowledge/knowledge-service';
import { ragService } from '../../knowledge/rag-service';
import { stepOutputKey } from '../../step-kit/result-keys';
import { stepGateway } from '../../step-kit/step-gateway';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { documentFilter } from './document-filter';

/**
 * Both prompts name the `[source: ...]` lines that the knowledge search writes into its context.
 * If that form changes, these texts must change with it.
 */
const STRICT =
  'You are Orvane RAG. Answer using only the provided Knowledge Context. If the answer is not present, say that the knowledge base does not contain enough information. Include concise citations from the [source: ...] lines when possible.';
const OPEN =
  'You are Orvane RAG. Prefer the provided Knowledge Context and cite [source: ...] lines when possible. If useful, you may add clearly labeled general reasoning.';
const NOT_KNOWN =
  'The selected knowledge does not contain enough information to answer this question.';

/**
 * `context` can be filled while `hits` and `scopes` are empty: that is the case when an earlier
 * step provided the text.
 */
interface Evidence {
  readonly context: string;
  readonly hits: readonly KnowledgeHit[];
  readonly scopes: readonly RetrievalScope[];
}

/** Answers a question from the knowledge base, and keeps what the answer was made from. */
export const handler: StepHandler = {
  type: 'RAG_GENERATE',
  async execute(step, context) {
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const question = inputs.text('query') || inputs.text('question');
    if (!question) {
      throw new NonRetryableError(
        'RAG Generate requires a question that resolves to non-empty text.',
      );
    }
    // Checks the inputs as they are stored, except for the question, which is put in rendered.
    // That way a question given only as `question` is found under `query` too.
    const issues = validateRagAnswerStep({ ...step.inputs, query: question });
    if (issues.length > 0) {
      const faults = issues.map(({ message }) => message).join(' ');
      throw new NonRetryableError(`RAG Answer is not configured correctly: ${faults}`);
    }

    const evidence = await findEvidence(question, step.inputs, inputs);
    const { hits, scopes } = evidence;
    const isGrounded = evidence.context.trim() !== '';
    const isStrict = !inputs.isOn('allowOutsideContext');
    const key = stepOutputKey(step, 'ragAnswer');
    // Both the fixed answer and that of the model go through here, so the same six keys are set
    // whichever way the step succeeds.
    const publish = (answer: string) => {
      bag.results[key] = answer;
      bag.results[`${key}Sources`] = hits;
      bag.results[`${key}Grounded`] = isGrounded;
      bag.results[`${key}ChunkIds`] = hits.map(({ documentId }) => documentId);
      bag.results[`${key}Scopes`] = scopes;
      bag.results[`${key}Count`] = hits.length;
    };
    if (!isGrounded) {
      const consequence = isStrict
        ? 'returning an explicit insufficient-knowledge answer'
        : 'continuing with clearly labeled general reasoning';
      log.warn(`RAG Answer found no Knowledge context; ${consequence}.`);
      // Leaves before the gateway is created, so the fixed answer needs no provider.
      if (isStrict) return publish(NOT_KNOWN);
    }

    const reply = await stepGateway(inputs, context).chat([
      { role: 'system', content: isStrict ? STRICT : OPEN },
      {
        role: 'user',
        content: `Knowledge Context:\n${evidence.context}\n\nQuestion:\n${question}`,
      },
    ]);
    const answer = reply.trim();
    // A reply of nothing but white space ends here too. As `publish` has not run yet, this step
    // has stored no result.
    if (!answer) throw new Error('RAG Answer failed: the provider returned an empty response.');
    publish(answer);
    log.info(
      `RAG answer produced ${answer.length} characters from ${hits.length} retrieved chunk(s) into results.${key}.`,
    );
  },
  summary: (settings) => ({
    query: settings.shown(['query', 'question']),
    context: settings.shown('context', 'auto query'),
    topK: settings.stored('topK', settings.stored('k', 5)),
    outputKey: settings.key('outputKey', 'ragAnswer'),
  }),
};

async function findEvidence(
  query: string,
  configured: JsonRecord,
  inputs: StepInputs,
): Promise<Evidence> {
  const mode = resolveRetrievalMode(configured);
  // The text is used as it is, without a search. If it turns out empty the step fails and does not
  // fall back to searching, which would answer from something other than what was configured.
  if (mode === 'provided') {
    const context = inputs.text('context');
    if (context) return { context, hits: [], scopes: [] };
    throw new Error(
      'RAG Answer is set to use context from an earlier step, but that context resolved to empty text.',
    );
  }
  const documentIds = mode === 'selected' ? selectedIds(configured, inputs) : [];
  // `topK` goes before `k`. The value is handed over as text, and may be empty when neither is
  // set.
  const k = clampTopK(inputs.text('topK') || inputs.text('k'));
  return ragService.query({ query, k, documentIds, ...documentFilter(inputs) });
}

/** Fails unless all that was selected can be searched: an answer from half of it would mislead. */
function selectedIds(configured: JsonRecord, inputs: StepInputs): string[] {
  // Rendered before it is parsed, so that a reference such as `{{ results.knowledgeIngestIds }}`
  // can supply the ids that an ingest of the same run has stored.
  const ids = parseKnowledgeIds(inputs.withRenderedTexts(configured.knowledgeIds));
  if (ids.length === 0) {
    throw new NonRetryableError(
      'RAG Answer is set to search selected knowledge, but no knowledge item is selected.',
    );
  }
  // One unavailable document among several is enough to fail. The reasons of all unavailable ones
  // are joined into one message.
  const { unavailable } = knowledgeService.resolveRetrievable(ids);
  if (unavailable.length === 0) return ids;
  const reasons = unavailable.map(({ reason }) => reason).join(' ');
  throw new Error(
    `RAG Answer cannot run: ${reasons} Index it on the Knowledge page, then run this workflow again.`,
  );
}
