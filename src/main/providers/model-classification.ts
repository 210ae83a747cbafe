import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { ModelCapability, ModelCapabilityProfile } from '#shared/records/provider';

import { standIn } from '../standin';

export interface ClassificationRequest {
  readonly baseUrl: string;
  readonly model: string;
  /** Whom to ask, with the model selected. */
  readonly provider?: ResolvedProvider;
  /** What the model is said to do. Read from its name by default. */
  readonly declared?: readonly ModelCapability[];
  /** Measures the model even if a current profile is stored. */
  readonly force?: boolean;
}

/** Measures what models are good for, one after another, and keeps the results. */
export const {
  classifyModel,
  capabilityProfileFor,
  queueRemoteClassification,
  queueClassificationForUnmeasuredAgents,
} = standIn('Measuring a model', (missing) => ({
  classifyModel: async (_request: ClassificationRequest): Promise<ModelCapabilityProfile> =>
    missing(),
  /** What is stored of a model, of whatever age. */
  capabilityProfileFor: (_baseUrl: string, _model: string): ModelCapabilityProfile | undefined =>
    undefined,
  /** Queues the default model of a provider, once per run unless `retry` is set. */
  queueRemoteClassification: (_provider: ResolvedProvider, _options?: { retry: boolean }) => false,
  /** Queues every provider whose default model has no profile, and tells how many. */
  queueClassificationForUnmeasuredAgents: (_providers: readonly ResolvedProvider[]) => 0,
}));
