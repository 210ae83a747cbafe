import {
  capabilitiesFromCatalogCategory,
  declaredCapabilitiesFromModelName,
} from '#shared/ai/model-capabilities';
import { isOnThisComputer } from '#shared/ai/provider-defaults';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { messageOf } from '#shared/errors';
import type { OllamaCatalog, QualificationQueue } from '#shared/records/local-model';
import type { ModelCapabilityProfile } from '#shared/records/provider';

import { createLogger } from '../../core/logger';
import {
  cancelAllClassifications,
  classifyModel,
  type ClassificationRequest,
} from './classify-model';
import { capabilityProfileFor, isCurrentProfile, profileKey, profilesAt } from './profiles';

// Measures models in the background, one after another.

const log = createLogger('local-model-qualification');

export type Settled =
  | { readonly model: string; readonly profile: ModelCapabilityProfile }
  | { readonly model: string; readonly error: string };

export interface QueuedClassification extends Omit<ClassificationRequest, 'signal'> {
  readonly onSettled?: (outcome: Settled) => void;
}

const waiting: QueuedClassification[] = [];
let current: QueuedClassification | undefined;
let listener: ((state: QualificationQueue) => void) | undefined;
/** Models that were queued by themselves. Each is until the process ends, whatever came of it. */
const attempted = new Set<string>();

/** Tells each change of the queue to one listener, the latest. */
export function onQualificationQueueChange(listen: (state: QualificationQueue) => void): void {
  listener = listen;
}

export function qualificationQueueState(): QualificationQueue {
  return { running: current?.model ?? null, pending: waiting.map(({ model }) => model) };
}

/** Adds a model to the queue, unless it is there already. */
export function queueAutoClassification(request: QueuedClassification): void {
  const isSame = ({ baseUrl, model }: QueuedClassification) =>
    baseUrl === request.baseUrl && model === request.model;
  if ((current && isSame(current)) || waiting.some(isSame)) return;
  waiting.push(request);
  tellState();
  if (!current) void drainQueue();
}

/** Ends what is being measured, and forgets what waits. */
export function stopClassification(): void {
  waiting.length = 0;
  cancelAllClassifications(new Error('Orvane is closing.'));
}

/** Queues every installed model of a local runtime that has no current profile, and tells how many. */
export function queueClassificationForUnmeasured(
  { targetBaseUrl, runtimeVersion, models }: OllamaCatalog,
  headers?: Readonly<Record<string, string>>,
  onSettled?: QueuedClassification['onSettled'],
): number {
  const unmeasured = models.filter(
    ({ tag, isInstalled, digest, capabilityProfile }) =>
      isInstalled &&
      !capabilityProfile &&
      attempt(`${profileKey(targetBaseUrl, tag)}:${digest ?? ''}:${runtimeVersion ?? ''}`),
  );
  for (const { tag, category } of unmeasured) {
    const declared = new Set([
      ...capabilitiesFromCatalogCategory(category),
      ...declaredCapabilitiesFromModelName(tag),
    ]);
    queueAutoClassification({
      baseUrl: targetBaseUrl,
      model: tag,
      headers,
      declared: [...declared],
      onSettled,
    });
  }
  return unmeasured.length;
}

/**
 * Queues the default model of a provider, once per run unless `retry` is set. Those of a runtime on
 * this computer are queued with its catalogue.
 */
export function queueRemoteClassification(
  provider: ResolvedProvider,
  { retry = false, onSettled }: { retry?: boolean } & Pick<QueuedClassification, 'onSettled'> = {},
): boolean {
  const model = provider.model?.trim();
  if (!model || isLocalOllamaRuntime(provider)) return false;
  const key = `${profileKey(provider.baseUrl, model)}:remote`;
  if (retry) attempted.delete(key);
  if (!attempt(key)) return false;
  queueAutoClassification({ baseUrl: provider.baseUrl, model, provider, onSettled });
  return true;
}

/** Queues every provider whose default model was never measured, and tells how many. */
export function queueClassificationForUnmeasuredAgents(
  providers: readonly ResolvedProvider[],
): number {
  return providers.filter(
    (provider) =>
      provider.model &&
      !capabilityProfileFor(provider.baseUrl, provider.model) &&
      queueRemoteClassification(provider),
  ).length;
}

/** Adds to each model of a local runtime what is known of this very build. */
export function attachCapabilityProfiles(catalog: OllamaCatalog): OllamaCatalog {
  const { targetBaseUrl, runtimeVersion } = catalog;
  const profileOf = profilesAt(targetBaseUrl);
  const models = catalog.models.map((model) => {
    const { tag, digest } = model;
    const profile = profileOf(tag);
    const isCurrent =
      digest && runtimeVersion && isCurrentProfile(profile, { digest, runtimeVersion });
    return { ...model, capabilityProfile: isCurrent ? profile : undefined };
  });
  return { ...catalog, models };
}

/** Whether the key is new. */
function attempt(key: string): boolean {
  if (attempted.has(key)) return false;
  attempted.add(key);
  return true;
}

const isLocalOllamaRuntime = (provider: ResolvedProvider): boolean =>
  provider.apiProtocol === 'OLLAMA_NATIVE' && isOnThisComputer(provider);

async function drainQueue(): Promise<void> {
  while ((current = waiting.shift())) {
    tellState();
    const { onSettled, ...request } = current;
    const outcome = await settle(request);
    try {
      onSettled?.(outcome);
    } catch (error) {
      log.warn('Qualification queue listener failed', { error });
    }
  }
  tellState();
}

async function settle(request: ClassificationRequest): Promise<Settled> {
  const { model } = request;
  try {
    return { model, profile: await classifyModel(request) };
  } catch (thrown) {
    const error = messageOf(thrown);
    log.warn('Automatic classification did not finish', { model, error });
    return { model, error };
  }
}

function tellState(): void {
  try {
    listener?.(qualificationQueueState());
  } catch (error) {
    log.warn('Qualification queue listener failed', { error });
  }
}
