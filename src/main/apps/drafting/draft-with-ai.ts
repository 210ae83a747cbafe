/*
 * Puts a user's request to a model in three separate calls: what is still unclear, a first draft,
 * and a change to an existing record. Each call trims the prompt, gets an `ask` function from
 * `modelFor`, and sends the texts and schema that `kind` supplies. The methods share no state, so
 * the caller carries the answers to the questions of `clarify` into `generate` itself.
 */
import { messageOf } from '#shared/errors';
import {
  type ClarifyQuestion,
  normalizeClarifyQuestions,
} from '#shared/workflow/drafting/clarify-questions';

import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import type { DraftRequest, DraftWait } from '../../workflows/drafting/draft-request';
import { formatAnswers } from '../../workflows/drafting/generate-workflow';
import { describeSurroundings } from '../../workflows/drafting/surroundings';
import { CLARIFY_QUESTIONS_JSON_SCHEMA } from './answer-schemas';
import { modelFor } from './ask-model';
import type { DraftKind } from './draft-kinds';

const log = createLogger('app-drafting');

/** Has a model write and change the records of one kind. Nothing is stored. */
export const draftWithAi = <Made, Current, Changed>(kind: DraftKind<Made, Current, Changed>) => ({
  /** What a model must still know. Nothing when it cannot be asked. */
  async clarify(
    request: DraftRequest,
    wait: DraftWait = {},
  ): Promise<{ readonly questions: readonly ClarifyQuestion[] }> {
    // This stands outside the `try`, so an empty prompt rejects with the complaint of the kind
    // instead of passing for "no questions".
    const prompt = wanted(request, kind.nothingWanted);
    const ask = modelFor(request, wait);
    const { system } = kind.clarify;
    try {
      const surroundings = kind.hasSteps ? await describeSurroundings(wait) : '';
      const question = { system, request: kind.clarify.request(prompt, surroundings) };
      const answer = await ask({ ...question, schema: CLARIFY_QUESTIONS_JSON_SCHEMA });
      return { questions: normalizeClarifyQuestions(answer, { required: false }) };
    } catch (error) {
      // An abort has to leave as an error. Without this line it would turn into an empty list, and
      // the caller would go on as if nothing were unclear.
      wait.signal?.throwIfAborted();
      log.warn('Clarification failed; continuing without questions', { error: messageOf(error) });
      return { questions: [] };
    }
  },

  /** `answers` are the user's, by the questions. */
  async generate(
    {
      answers,
      ...request
    }: DraftRequest & { readonly answers?: Readonly<Record<string, string>> | undefined },
    wait: DraftWait = {},
  ): Promise<Made> {
    const prompt = wanted(request, kind.nothingWanted);
    const ask = modelFor(request, wait);
    const { system, schema, read, finish } = kind.generate;
    const details = formatAnswers(answers);
    const surroundings = kind.hasSteps ? await describeSurroundings(wait) : '';
    const written = kind.generate.request(prompt, details, surroundings);
    const answer = await ask({ system, schema, request: written });
    const made = read(answer, prompt);
    // `finish` receives the same `ask`, so a kind can put more requests to that model before the
    // draft is returned.
    return finish ? finish(ask, prompt, made, wait) : made;
  },

  /** `current` is the record as an editor holds it. The answer takes its place there. */
  async refine(
    { current, ...request }: DraftRequest & { readonly current: Current },
    wait: DraftWait = {},
  ): Promise<Changed> {
    const { nothingWanted, system, schema, read, audit } = kind.refine;
    const prompt = wanted(request, nothingWanted);
    const ask = modelFor(request, wait);
    const answer = await ask({ system, schema, request: kind.refine.request(current, prompt) });
    const changed = read(answer, current);
    // This comes after `read`, so an answer that `read` throws on leaves no audit entry.
    if (audit) recordAudit(audit(changed));
    return changed;
  },
});

function wanted({ prompt }: DraftRequest, complaint: string): string {
  const text = prompt.trim();
  if (!text) throw new Error(complaint);
  return text;
}
