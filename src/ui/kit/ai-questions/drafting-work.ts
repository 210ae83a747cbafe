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
  return {
    purpose: 'automation',
    skipClarifyKey: 'qx.gen.skipClarify',
    clarify,
    generate({ prompt, providerId, model, answers }, signal) {
      const request = { prompt, ...(providerId && { providerId }), ...(model && { model }) };
      return generate({ ...request, ...(answers && { answers }) }, signal);
    },
    // The signal has ended it.
    cancel: () => Promise.resolve(),
  } satisfies Partial<AiGenerateConfig<Result>>;
}
