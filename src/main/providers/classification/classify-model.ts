import { randomBytes } from 'node:crypto';
import { EventEmitter, once } from 'node:events';

import {
  declaredCapabilitiesFromModelName,
  isEmbeddingOnly,
  summarizeCapabilities,
} from '#shared/ai/model-capabilities';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { IPC_EVENTS } from '#shared/channels';
import { toError } from '#shared/errors';
import type {
  ModelCapability,
  ModelCapabilityProfile,
  ModelProbeCheck,
} from '#shared/records/provider';
import { WORKER_OPS } from '#shared/worker-calls/operations';

import { recordAudit } from '../../audit/audit';
import { eventBus } from '../../core/event-bus';
import { createLogger } from '../../core/logger';
import { workerPool } from '../../workers/worker-pool';
import { refusalOf } from '../gateway/refusal';
import { resolveDraft } from '../resolve-provider';
import {
  createProbes,
  judgeAnswers,
  parseJsonObject,
  type Probe,
  type ProbeAnswer,
} from './probes';
import {
  capabilityProfileFor,
  createProfile,
  endpointFingerprint,
  isCurrentProfile,
  normalizeBaseUrl,
  REMOTE_METADATA,
  saveProfile,
} from './profiles';
import { inspectOllamaMetadata } from './runtime-metadata';

const PROBE_TIMEOUT_MS = 60_000;

const log = createLogger('local-model-qualification');

export interface ClassificationRequest {
  readonly baseUrl: string;
  readonly model: string;
  /** For the endpoint. By default those of the provider. */
  readonly headers?: Readonly<Record<string, string>>;
  /** Whom to ask, with the model selected. Without it the address is that of a local runtime. */
  readonly provider?: ResolvedProvider;
  /** What the model is said to do. Read from its name by default. */
  readonly declared?: readonly ModelCapability[];
  /** Measures the model even if a current profile is stored. */
  readonly force?: boolean;
  readonly signal?: AbortSignal;
}

/** What is being measured now, by endpoint and model. */
const running = new Map<string, AbortController>();
/** Fires with the key of each one that has ended. */
const endings = new EventEmitter().setMaxListeners(0);

const runningKey = (baseUrl: string, model: string) =>
  `${endpointFingerprint(baseUrl)}:${model.trim().toLowerCase()}`;

/**
 * Measures what a model is good for, by a few short conversations with it, and keeps the result. The
 * stored one is answered while it holds.
 */
export async function classifyModel(
  request: ClassificationRequest,
): Promise<ModelCapabilityProfile> {
  const baseUrl = normalizeBaseUrl(request.baseUrl);
  const model = request.model.trim();
  if (!model) throw new Error('Choose a model before classifying it.');
  const key = runningKey(baseUrl, model);
  if (running.has(key)) throw new Error(`Classification is already running for ${model}.`);
  const cancellation = new AbortController();
  running.set(key, cancellation);
  const signals = [cancellation.signal, ...(request.signal ? [request.signal] : [])];
  try {
    return await measure({ ...request, baseUrl, model, signal: AbortSignal.any(signals) });
  } finally {
    running.delete(key);
    endings.emit(key);
  }
}

/** Resolves when nobody is measuring the model, whatever came of it. */
export async function whenNotClassifying(baseUrl: string, model: string): Promise<void> {
  const key = runningKey(baseUrl, model);
  while (running.has(key)) await once(endings, key);
}

/** Ends the measuring of a model. Answers false when none is under way; one that waits still comes. */
export function cancelModelClassification(baseUrl: string, model: string): boolean {
  const cancellation = running.get(runningKey(baseUrl, model));
  cancellation?.abort(new Error('Model classification cancelled by the user.'));
  return cancellation !== undefined;
}

/** Ends all that is under way. */
export function cancelAllClassifications(reason: Error): void {
  for (const cancellation of running.values()) cancellation.abort(reason);
}

async function measure({
  baseUrl,
  model,
  provider,
  headers = headersOf(provider),
  declared = declaredCapabilitiesFromModelName(model),
  force,
  signal,
}: ClassificationRequest & { readonly signal: AbortSignal }): Promise<ModelCapabilityProfile> {
  const refusal = provider && refusalOf(provider);
  if (refusal) throw new Error(`${refusal} The model was not measured.`);
  const isLocalRuntime = !provider || provider.apiProtocol === 'OLLAMA_NATIVE';
  const endpoint = { baseUrl, headers, allowInsecureTls: provider?.allowInsecureTls };
  const metadata = isLocalRuntime
    ? await inspectOllamaMetadata(endpoint, model, signal)
    : REMOTE_METADATA;

  const stored = capabilityProfileFor(baseUrl, model);
  if (!force && isCurrentProfile(stored, metadata)) return stored;

  const checks = isEmbeddingOnly(declared)
    ? []
    : await probe(provider ?? runtimeAsProvider(baseUrl, model, headers), signal);
  const profile = createProfile({ baseUrl, model, metadata, declared, checks });
  saveProfile(baseUrl, profile);
  if (provider) eventBus.publish(IPC_EVENTS.providersUpdated, { id: provider.id });
  tellAudit(profile);
  return profile;
}

/** Fails when the model answered nothing at all: that tells about the connection, not the model. */
async function probe(provider: ResolvedProvider, signal: AbortSignal): Promise<ModelProbeCheck[]> {
  const nonce = randomBytes(6).toString('hex');
  const probes = createProbes(nonce);
  const ask = (question: Probe) => runProbe(provider, question, signal);
  const answers = {
    status: await ask(probes.status),
    edit: await ask(probes.edit),
    rewordedEdit: await ask(probes.rewordedEdit),
    correction: await ask(probes.correction),
    order: await ask(probes.order),
  };
  const failures = Object.values(answers).map(({ failure }) => failure);
  if (failures[0] && failures.every(Boolean)) throw failures[0];
  return judgeAnswers(nonce, answers);
}

async function runProbe(
  provider: ResolvedProvider,
  { messages, schema: jsonSchema }: Probe,
  signal: AbortSignal,
): Promise<ProbeAnswer> {
  const start = performance.now();
  const latency = () => Math.round(performance.now() - start);
  try {
    const { text } = await workerPool.call(
      'ai',
      WORKER_OPS.ai.chat,
      { provider, messages, attachments: [], jsonMode: true, jsonSchema },
      { timeoutMs: PROBE_TIMEOUT_MS, signal },
    );
    return { value: parseJsonObject(text), latencyMs: latency() };
  } catch (error) {
    if (signal.aborted) {
      const { reason } = signal;
      throw reason instanceof Error ? reason : new Error('Model qualification was cancelled.');
    }
    return { value: {}, latencyMs: latency(), failure: toError(error) };
  }
}

function tellAudit({
  model,
  capabilities,
  score,
  modelDigest: digest,
  runtimeVersion,
}: ModelCapabilityProfile): void {
  try {
    recordAudit({
      action: 'Model Classified',
      newValue: {
        model,
        capabilities: summarizeCapabilities(capabilities),
        score,
        digest,
        runtimeVersion,
      },
    });
  } catch (error) {
    log.warn('Could not record qualification audit event', { error });
  }
}

/** The headers that an agent's requests carry, the one with its key last. */
function headersOf(provider: ResolvedProvider | undefined): Record<string, string> {
  if (!provider) return {};
  const { extraHeaders, apiKey, apiKeyHeader, apiKeyPrefix } = provider;
  const headers = extraHeaders.map(({ key, value }) => [key.trim(), value]);
  const keyHeader = apiKeyHeader?.trim();
  if (apiKey && keyHeader) {
    headers.push([keyHeader, `${apiKeyPrefix?.trim() ?? ''} ${apiKey}`.trim()]);
  }
  return Object.fromEntries(headers.filter(([name]) => name));
}

/** A model of a local runtime, whatever agent uses it. */
function runtimeAsProvider(
  baseUrl: string,
  model: string,
  headers: Readonly<Record<string, string>>,
): ResolvedProvider {
  return resolveDraft({
    id: `qualification:${endpointFingerprint(baseUrl)}`,
    providerName: 'OLLAMA',
    baseUrl,
    extraHeaders: Object.entries(headers).map(([key, value]) => ({ key, value })),
    model,
    models: [model],
  });
}
