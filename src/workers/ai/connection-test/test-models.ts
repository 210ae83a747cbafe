/*
 * Tests a provider by fetching its list of models and then sending a short question to the most
 * promising ones. If the list fails, the rules of the protocol decide whether to give up, to try
 * only the chosen model, or to go on with an empty list. Each probe ends as ok, as warn for a
 * model that the provider does not have, or as error. The steps append their lines to the
 * diagnostics of the shared trial, which the advice is later drawn from.
 */
import { saysModelIsGone } from '#shared/ai/failure-class';
import { isOnThisComputer } from '#shared/ai/provider-defaults';
import { describeFetchError } from '#shared/ai/provider-failure';
import { serviceName } from '#shared/ai/provider-label';
import type { ProviderTestResult } from '#shared/records/provider';

import { ProviderError, readJson } from '../answers';
import type { Trial } from '../protocols/protocol';
import { post, providerFetch, withProviderHeaders } from '../transport';
import type { Diagnostic } from './diagnostics';
import { rankModels, type ModelRules } from './model-rules';

/**
 * With five asked and four wanted, one may fail and the result still holds four models.
 */
const MODEL_PROBE_LIMIT = 5;
const VERIFIED_MODEL_TARGET = 4;
const MODEL_PROBE_TIMEOUT_MS = 5000;
/** A server on this machine first loads the model that it is asked for. */
const LOADING_TIMEOUT_MS = 60_000;

/** Asks a provider for its models, and the most promising of them for a word. */
export async function testModels(
  trial: Trial,
  rules: ModelRules,
  localRuntime?: string,
): Promise<ProviderTestResult> {
  const { provider, chosen, diagnostics, signal } = trial;
  const name = localRuntime ?? serviceName(provider);
  const { url, headers = {} } = rules.list(provider);
  const response = await providerFetch(provider, url, {
    headers: withProviderHeaders(provider, headers),
    signal,
  });
  // A local runtime is expected to list its models, so a failure there is an error. Elsewhere a
  // chat may still work without the list.
  diagnostics.push({
    label: 'Models probe',
    value: statusOf(response),
    status: response.ok ? 'ok' : localRuntime ? 'error' : 'warn',
  });
  const source = localRuntime ? 'local' : 'discovered';
  if (response.ok) {
    const listed = rules.readList(await readJson(provider, response));
    return testListed(trial, rules, listed, { name, source });
  }
  // Without a chosen model there is nothing to chat with, so the refusal of the list is the best
  // answer to give.
  if (!chosen || rules.withoutList === 'fail') {
    const { reason, message } = await ProviderError.read(provider, response);
    // A blank reason would leave the user with nothing to read, so the name and the status stand
    // in, as in "Ollama responded 500".
    return { ok: false, message: reason.trim() ? message : `${name} responded ${response.status}` };
  }
  // Nobody reads this body, and cancelling it releases the connection before the next request.
  await response.body?.cancel();
  return rules.withoutList === 'any-chat'
    ? testChatAlone(trial, rules, chosen)
    : testListed(trial, rules, [], { name, source });
}

/** Tests the best models at once, and keeps those that answer. */
async function testListed(
  trial: Trial,
  rules: ModelRules,
  listed: readonly string[],
  { name, source }: { readonly name: string; readonly source: string },
): Promise<ProviderTestResult> {
  const { provider, chosen, diagnostics } = trial;
  const candidates = rankModels(rules, chosen, listed, provider.models).slice(0, MODEL_PROBE_LIMIT);
  // Each probe catches its own failure. Otherwise the first one to time out would reject
  // Promise.all and lose the answers of the others.
  const probes = await Promise.all(
    candidates.map((model) =>
      probeModel(trial, rules, model).catch((error: unknown): Probe => {
        const failure = describeFetchError(error);
        return { model, status: 'error', value: failure, failure };
      }),
    ),
  );
  // The lines are added after all probes have ended, in order of rank and not of arrival, so the
  // first chat probe is that of the best candidate.
  diagnostics.push(...probes.map(probeLine));
  const modelsThat = (status: Probe['status']) =>
    probes.filter((probe) => probe.status === status).map(({ model }) => model);
  const models = modelsThat('ok').slice(0, VERIFIED_MODEL_TARGET);
  const unavailableModels = modelsThat('warn');
  const found = { models, unavailableModels, latencyMs: trial.latencyMs() };
  // One answer is enough for a success, even if the chosen model is not the one that gave it. That
  // model then still appears among the unavailable ones if the provider lacks it.
  if (models.length > 0) return { ok: true, message: `Connected to ${name}`, ...found };

  // The model that the user chose stays until the user chooses another one.
  const removed = unavailableModels.filter(
    (model) => model !== chosen && provider.models.includes(model),
  );
  const { noneCallable } = rules;
  // A real error says more than a count of missing models, so it goes first. The last wording is
  // left for when there was no candidate at all.
  const message =
    probes.find(({ status }) => status === 'error')?.failure ??
    (removed.length > 0
      ? `${noneCallable}. Removed unavailable ${removed.length > 1 ? 'models' : 'model'}: ${removed.join(', ')}.`
      : unavailableModels.length > 0
        ? `${noneCallable}.`
        : `${noneCallable} from the ${source} model list.`);
  return { ok: false, message, ...found };
}

/** Many servers have no list of models, and chat all the same. */
async function testChatAlone(
  trial: Trial,
  rules: ModelRules,
  model: string,
): Promise<ProviderTestResult> {
  const probe = await probeModel(trial, rules, model);
  trial.diagnostics.push(probeLine(probe));
  if (probe.status === 'ok') {
    const latencyMs = trial.latencyMs();
    return { ok: true, message: 'Connected via chat completions', latencyMs, models: [model] };
  }
  // Only a model that the provider disowns is reported as unavailable. After other failures it may
  // still exist.
  const unavailableModels = probe.status === 'warn' ? [model] : [];
  return { ok: false, message: probe.failure, unavailableModels };
}

interface Probe {
  readonly model: string;
  /** "warn" when the provider says that it has no such model. */
  readonly status: 'ok' | 'warn' | 'error';
  readonly value: string;
  /**
   * Set whenever the status is not "ok", and free of the HTTP status that value puts before it.
   */
  readonly failure?: string;
}

async function probeModel(
  { provider, chosen, signal }: Trial,
  { question }: ModelRules,
  model: string,
): Promise<Probe> {
  // Only the chosen model is worth a long wait for loading. The others get five seconds even on
  // this computer.
  const mayLoad = model === chosen && isOnThisComputer(provider);
  const timeout = AbortSignal.timeout(mayLoad ? LOADING_TIMEOUT_MS : MODEL_PROBE_TIMEOUT_MS);
  try {
    const response = await post(provider, {
      ...question(provider, model),
      signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
    });
    // It may still hold an error, or the page of some other server.
    await readJson(provider, response);
    return { model, status: 'ok', value: statusOf(response) };
  } catch (error) {
    // Only a refusal by the provider is judged here. Timeouts and network failures go to the
    // caller: testListed turns them into a probe, while from testChatAlone they end the whole
    // test.
    if (!(error instanceof ProviderError)) throw error;
    const { message } = error;
    const status = saysModelIsGone(message, model) ? 'warn' : 'error';
    return { model, status, value: `${statusOf(error)}: ${message}`, failure: message };
  }
}

/**
 * The advice looks for labels that begin with "Chat probe (", so this wording is more than display
 * text.
 */
function probeLine({ model, value, status }: Probe): Diagnostic {
  return { label: `Chat probe (${model})`, value, status };
}

/**
 * The status text may be empty, as it is over HTTP/2, and the trim then leaves just "200".
 */
function statusOf({ status, statusText }: Pick<Response, 'status' | 'statusText'>): string {
  return `${status} ${statusText}`.trim();
}
