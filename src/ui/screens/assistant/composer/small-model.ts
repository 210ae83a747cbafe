import { parseParameterBillions } from '#shared/projects/build-suitability';

/** Smaller models often leave out what stands in the text that they are given. */
const ENOUGH_BILLIONS = 4;

export interface SmallModel {
  readonly model: string;
  readonly billions: number;
  /** One that is large enough, if there is any. */
  readonly suggestion?: Candidate;
}

export interface Candidate {
  readonly providerId: string;
  readonly model: string;
}

/** Nothing for a model that can answer from documents, or whose size nobody knows. */
export function smallModelFor(
  model: string | null,
  candidates: readonly Candidate[],
): SmallModel | undefined {
  const billions = parseParameterBillions(model ?? '');
  if (!model || billions === null || billions >= ENOUGH_BILLIONS) return undefined;
  const suggestion = candidates.find(
    (each) => (parseParameterBillions(each.model) ?? ENOUGH_BILLIONS) >= ENOUGH_BILLIONS,
  );
  return { model, billions, ...(suggestion && { suggestion }) };
}
