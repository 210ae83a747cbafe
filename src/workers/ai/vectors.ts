import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { nameOf } from './answers';

/** The vectors of the texts in their order. Fails unless there is a sound one for each. */
export function oneVectorEach(
  provider: ResolvedProvider,
  texts: readonly string[],
  rows: readonly unknown[],
): (readonly number[])[] {
  const vectors = rows.filter(isVector);
  if (vectors.length === texts.length) return vectors;
  throw new Error(
    `${nameOf(provider)} returned ${vectors.length} valid embedding vectors for ${texts.length} inputs.`,
  );
}

function isVector(value: unknown): value is number[] {
  return Array.isArray(value) && value.length > 0 && value.every(Number.isFinite);
}
