import { normalizeProviderModel } from '#shared/ai/model-names';
import { isOnThisComputer } from '#shared/ai/provider-defaults';
import { describeFetchError } from '#shared/ai/provider-failure';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { ProviderTestResult } from '#shared/records/provider';

import type { Trial } from '../protocols/protocol';
import { protocols } from '../protocols/protocols';
import { describeSetUp } from './diagnostics';
import { suggestionsFor } from './suggestions';

/** A little less than the main process waits, so that the user still hears what was tried. */
const LONGEST_TEST_MS = 18_000;
/** The same where a model may have to be loaded first. */
const LONGEST_LOCAL_TEST_MS = 78_000;

/** Finds out whether a provider answers, which of its models do, and what to change if not. */
export async function testConnection(
  provider: ResolvedProvider,
  signal?: AbortSignal,
): Promise<ProviderTestResult> {
  const started = performance.now();
  const limit = AbortSignal.timeout(
    isOnThisComputer(provider) ? LONGEST_LOCAL_TEST_MS : LONGEST_TEST_MS,
  );
  const trial: Trial = {
    provider,
    chosen: normalizeProviderModel(provider.providerName, provider.model ?? '') || null,
    diagnostics: describeSetUp(provider),
    signal: signal ? AbortSignal.any([signal, limit]) : limit,
    latencyMs: () => Math.round(performance.now() - started),
  };
  const result = await protocols[provider.apiProtocol].test(trial).catch((error: unknown) => {
    const message = describeFetchError(error);
    trial.diagnostics.push({ label: 'Failure', value: message, status: 'error' });
    return { ok: false, message, latencyMs: trial.latencyMs() };
  });
  const tested = { ...result, diagnostics: trial.diagnostics };
  const suggestions = suggestionsFor(provider, tested);
  return suggestions.length > 0 ? { ...tested, suggestions } : tested;
}
