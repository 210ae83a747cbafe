import type { ClarifyQuestion } from '#shared/workflow/drafting/clarify-questions';

import type { AiGenerateConfig } from './ai-generate-config';
import type { ClarifyAnswers } from './ai-generation';
import type { AiRequest } from './ai-request';

/** The two commands of the store that write a record of one kind. */
interface DraftingCommands<Result> {
  clarify(
    request: AiRequest,
    signal: AbortSignal,
  ): Promise<{ readonly questions: readonly ClarifyQuestion[] }>;
  generate(
    request: AiRequest & { readonly answers?: ClarifyAnswers },
    signal: AbortSignal,
  ): Promise<Result>;
}

/** What the dialogs in which AI writes one record, such as an app, have in common. */
export function draftingWork<Result>({ clarify, generate }: DraftingCommands<Result>) {
  let questions: readonly ClarifyQuestion[] = [];
  return {
    purpose: 'automation',
    skipClarifyKey: 'qx.gen.skipClarify',
    async clarify(request, signal) {
      ({ questions } = await clarify(request, signal));
      return { questions };
    },
    generate({ prompt, providerId, model, answers }, signal) {
      const request = { prompt, ...(providerId && { providerId }), ...(model && { model }) };
      return generate(
        { ...request, ...(answers && { answers: byQuestion(questions, answers) }) },
        signal,
      );
    },
    // The signal has ended it.
    cancel: () => Promise.resolve(),
  } satisfies Partial<AiGenerateConfig<Result>>;
}

/** A model reads the answers beside what was asked; the id of a question tells it nothing. */
function byQuestion(
  questions: readonly ClarifyQuestion[],
  answers: ClarifyAnswers,
): ClarifyAnswers {
  const entries = questions.map(({ id, label }, index) => {
    const isNew = questions.findIndex((other) => other.label === label) === index;
    return [isNew ? label : `${label} (${index + 1})`, answers[id] ?? ''];
  });
  return Object.fromEntries(entries);
}
