import { isModelUnavailableText } from '#shared/ai/failure-class';
import { normalizeProviderModel } from '#shared/ai/model-names';
import { describeFetchError } from '#shared/ai/provider-failure';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { messageOf } from '#shared/errors';
import type { ProviderTestResult } from '#shared/records/provider';

import { providerError, readJson } from '../answers';
import type { KnownProtocol } from '../protocols/chat-protocols';
import { chatCustomJson } from '../protocols/custom-json';
import { providerFetch, send, withProviderHeaders } from '../transport';
import { describeSetUp, type Diagnostic } from './diagnostics';
import { rankModels } from './model-ranking';
import { suggestionsFor } from './suggestions';
import { trialProtocols } from './trial-protocols';

const MODEL_PROBE_LIMIT = 5;
const VERIFIED_MODEL_TARGET = 4;
const MODEL_PROBE_TIMEOUT_MS = 5000;

/** One test under way. What it tries goes into the diagnostics. */
interface Trial {
  readonly provider: ResolvedProvider;
  /** The model that the user chose, if any. */
  readonly chosen: string | null;
  readonly diagnostics: Diagnostic[];
  readonly signal?: AbortSignal;
  latencyMs(): number;
}

/** Finds out whether a provider answers, which of its models do, and what to change if not. */
export async function testConnection(
  provider: ResolvedProvider,
  signal?: AbortSignal,
): Promise<ProviderTestResult> {
  const started = performance.now();
  const trial: Trial = {
    provider,
    chosen: normalizeProviderModel(provider.providerName, provider.model ?? '') || null,
    diagnostics: describeSetUp(provider),
    signal,
    latencyMs: () => Math.round(performance.now() - started),
  };
  const result = await runTrial(trial).catch((error: unknown) => {
    const message = describeFetchError(error);
    trial.diagnostics.push({ label: 'Failure', value: message, status: 'error' });
    return { ok: false, message, latencyMs: trial.latencyMs() };
  });
  const tested = { ...result, diagnostics: trial.diagnostics };
  const suggestions = suggestionsFor(provider, tested);
  return suggestions.length > 0 ? { ...tested, suggestions } : tested;
}

async function runTrial(trial: Trial): Promise<ProviderTestResult> {
  const { provider, chosen, diagnostics, signal } = trial;
  const protocol = provider.apiProtocol;
  if (protocol === 'CUSTOM_JSON') return testCustomJson(trial);

  const { url, headers = {} } = trialProtocols[protocol].models(provider);
  const response = await providerFetch(provider, url, {
    headers: withProviderHeaders(provider, headers),
    signal,
  });
  const isLocal = protocol === 'OLLAMA_NATIVE';
  diagnostics.push({
    label: 'Models probe',
    value: statusOf(response),
    status: response.ok ? 'ok' : isLocal ? 'error' : 'warn',
  });
  if (response.ok) {
    const listed = trialProtocols[protocol].readModels(await readJson(provider, response));
    return testModels(trial, protocol, listed);
  }
  await response.body?.cancel();
  if (!chosen || protocol === 'GEMINI') {
    return { ok: false, message: `${labelOf(provider)} responded ${response.status}` };
  }
  return protocol === 'OPENAI_COMPATIBLE'
    ? testChatAlone(trial, protocol, chosen)
    : testModels(trial, protocol, []);
}

/** Tries the most promising models at once, and keeps those that answer. */
async function testModels(
  trial: Trial,
  protocol: KnownProtocol,
  listed: readonly string[],
): Promise<ProviderTestResult> {
  const { provider, chosen, diagnostics } = trial;
  const candidates = rankModels(protocol, chosen, listed, provider.models).slice(
    0,
    MODEL_PROBE_LIMIT,
  );
  const probes = await Promise.all(
    candidates.map((model) =>
      probeModel(trial, protocol, model).catch((error: unknown): Probe => {
        const failure = describeFetchError(error);
        return { model, status: 'error', value: failure, failure };
      }),
    ),
  );
  diagnostics.push(...probes.map(probeLine));
  const modelsThat = (status: Probe['status']) =>
    probes.filter((probe) => probe.status === status).map(({ model }) => model);
  const models = modelsThat('ok').slice(0, VERIFIED_MODEL_TARGET);
  const unavailableModels = modelsThat('warn');
  const found = { models, unavailableModels, latencyMs: trial.latencyMs() };
  if (models.length > 0)
    return { ok: true, message: `Connected to ${labelOf(provider)}`, ...found };

  const { noneCallable } = trialProtocols[protocol];
  const removed = unavailableModels.length > 1 ? 'models' : 'model';
  const source = protocol === 'OLLAMA_NATIVE' ? 'local' : 'discovered';
  const message =
    probes.find(({ status }) => status === 'error')?.failure ??
    (unavailableModels.length > 0
      ? `${noneCallable}. Removed unavailable ${removed}: ${unavailableModels.join(', ')}.`
      : `${noneCallable} from the ${source} model list.`);
  return { ok: false, message, ...found };
}

/** Many servers have no list of models, and chat all the same. */
async function testChatAlone(
  trial: Trial,
  protocol: KnownProtocol,
  model: string,
): Promise<ProviderTestResult> {
  const probe = await probeModel(trial, protocol, model);
  trial.diagnostics.push(probeLine(probe));
  if (probe.status === 'ok') {
    const latencyMs = trial.latencyMs();
    return { ok: true, message: 'Connected via chat completions', latencyMs, models: [model] };
  }
  const unavailableModels = probe.status === 'warn' ? [model] : [];
  return { ok: false, message: probe.failure, unavailableModels };
}

async function testCustomJson(trial: Trial): Promise<ProviderTestResult> {
  const { provider, chosen, diagnostics, signal } = trial;
  if (!chosen) {
    return {
      ok: false,
      message:
        'Add a model name on Headers & Models first — a custom protocol has no model list to read.',
    };
  }
  diagnostics.push({ label: 'Protocol', value: 'Custom (described by you)' });
  const question = [{ role: 'user', content: 'Reply with the single word: ok' }] as const;
  try {
    const { text } = await chatCustomJson(provider, chosen, question, signal);
    const start = text.trim().slice(0, 40);
    diagnostics.push({
      label: 'Answer path',
      value: `matched (${start || 'empty reply'})`,
      status: start ? 'ok' : 'warn',
    });
  } catch (error) {
    const message = messageOf(error);
    diagnostics.push({ label: 'Round trip', value: message, status: 'error' });
    return { ok: false, message, latencyMs: trial.latencyMs() };
  }
  const message = `Connected to ${provider.providerName} using your custom protocol`;
  return { ok: true, message, latencyMs: trial.latencyMs(), models: [chosen] };
}

interface Probe {
  readonly model: string;
  /** "warn" when the provider says that it has no such model to chat with. */
  readonly status: 'ok' | 'warn' | 'error';
  readonly value: string;
  readonly failure?: string;
}

async function probeModel(
  { provider, signal }: Trial,
  protocol: KnownProtocol,
  model: string,
): Promise<Probe> {
  const timeout = AbortSignal.timeout(MODEL_PROBE_TIMEOUT_MS);
  const response = await send(provider, {
    ...trialProtocols[protocol].chat(provider, model),
    signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
  });
  const value = statusOf(response);
  if (response.ok) {
    // It may still hold an error, or the page of some other server.
    await readJson(provider, response);
    return { model, status: 'ok', value };
  }
  const { message } = await providerError(provider, response);
  const status = isModelUnavailableText(message) ? 'warn' : 'error';
  return { model, status, value: `${value}: ${message}`, failure: message };
}

function probeLine({ model, value, status }: Probe): Diagnostic {
  return { label: `Chat probe (${model})`, value, status };
}

function statusOf({ status, statusText }: Response): string {
  return `${status} ${statusText}`.trim();
}

function labelOf({ apiProtocol, providerName }: ResolvedProvider): string {
  return apiProtocol === 'OLLAMA_NATIVE' ? 'Ollama' : providerName;
}
