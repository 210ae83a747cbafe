import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import type { JsonRequest } from '../transport';

/** How to ask a provider for its models, which of them chat, and one of them for a word. */
export interface ModelRules {
  list(provider: ResolvedProvider): Omit<JsonRequest, 'body'>;
  /** The names in the provider's list of models. */
  readList(list: unknown): string[];
  /** What a provider without a list is judged by: nothing, its chosen model, or any answer. */
  readonly withoutList: 'fail' | 'chosen-model' | 'any-chat';
  isChatModel(name: string): boolean;
  /** Which models to try first. Without it the provider's own order stays. */
  score?(name: string): number;
  question(provider: ResolvedProvider, model: string): JsonRequest;
  /** When no model answers. */
  readonly noneCallable: string;
}

/** The text and the length of the answer that tell whether a model is there. */
export const QUESTION = 'Reply with ok.';
export const QUESTION_MESSAGES = [{ role: 'user', content: QUESTION }];
export const ANSWER_TOKENS = 8;

export type Points = readonly (readonly [points: number, marks: RegExp])[];

export function pointsOf(name: string, table: Points): number {
  return table.reduce((sum, [points, marks]) => sum + (marks.test(name) ? points : 0), 0);
}

/**
 * The models to try, the best first. The one that the user chose comes before all others, whatever
 * it is called, and then those that the provider is set up with: only what answers stays there.
 */
export function rankModels(
  { isChatModel, score }: Pick<ModelRules, 'isChatModel' | 'score'>,
  chosen: string | null,
  listed: readonly string[],
  setUp: readonly string[] = [],
): string[] {
  const names = new Set(listed.map((model) => model.trim()).filter(Boolean));
  const others = [...names].filter((model) => model !== chosen && isChatModel(model.toLowerCase()));
  if (score) {
    const scoreOf = (model: string) => score(model.toLowerCase());
    others.sort((one, other) => scoreOf(other) - scoreOf(one) || one.localeCompare(other));
  }
  const isSetUp = (model: string) => Number(setUp.includes(model));
  others.sort((one, other) => isSetUp(other) - isSetUp(one));
  return chosen ? [chosen, ...others] : others;
}
