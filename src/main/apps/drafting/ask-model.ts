import { messageOf } from '#shared/errors';
import { readableAnswer, assertWorkableSize } from '#shared/workflow/drafting/answer-size';
import { extractJson } from '#shared/text/extract-json';

import { createAiGateway } from '../../providers/gateway/ai-gateway';
import { resolveGenerationProviders } from '../../providers/generation-providers';
import type { DraftRequest, DraftWait } from '../../workflows/drafting/draft-request';

export interface Question {
  /** What the model is, and what it may answer. */
  readonly system: string;
  readonly request: string;
  /** The shape of the answer, for providers that can hold a model to one. */
  readonly schema?: object;
}

/** The model answered, but not with a JSON value that anybody could work with. */
export class UnusableAnswerError extends Error {
  override readonly name = 'UnusableAnswerError';
}

/** Asks a model, and answers with the JSON value that it gave. */
export type AskModel = (question: Question) => Promise<unknown>;

/** Fails at once when there is nobody to ask. */
export function modelFor(
  { providerId, model }: Omit<DraftRequest, 'prompt'>,
  { signal }: DraftWait,
): AskModel {
  const providers = resolveGenerationProviders(providerId, model, 'automation');
  const gateway = createAiGateway(providers, { signal });
  return async ({ system, request, schema }) => {
    const messages = [
      { role: 'system', content: system },
      { role: 'user', content: request },
    ] as const;
    return readAnswer(await gateway.chat(messages, [], undefined, schema !== undefined, schema));
  };
}

function readAnswer(text: string): unknown {
  try {
    const answer = extractJson(readableAnswer(text));
    assertWorkableSize(answer);
    return answer;
  } catch (error) {
    throw new UnusableAnswerError(messageOf(error), { cause: error });
  }
}
