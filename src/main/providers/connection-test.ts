import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { messageOf } from '#shared/errors';
import type { ProviderTestResult } from '#shared/records/provider';
import { WORKER_OPS } from '#shared/worker-calls/operations';

import { createLogger } from '../core/logger';
import { workerPool } from '../workers/worker-pool';
import { refusalOf } from './gateway/refusal';
import { persistTestModels } from './provider-models';
import { resolveDraft, resolveProvider } from './resolve-provider';
import type { ProviderInput } from './provider-input';

const TEST_TIMEOUT_MS = 80_000;

const log = createLogger('provider-service');

/** Tries a provider out. It never fails: what went wrong is in the result. */
export async function testProvider(id: string): Promise<ProviderTestResult> {
  const provider = resolveProvider(id);
  return provider ? tryOut(provider) : { ok: false, message: 'Provider not found' };
}

/** The same for what the user has entered so far. Nothing of it is stored. */
export async function testDraft(draft: ProviderInput): Promise<ProviderTestResult> {
  return tryOut(resolveDraft(draft));
}

async function tryOut(provider: ResolvedProvider): Promise<ProviderTestResult> {
  const refusal = refusalOf(provider);
  if (refusal) return { ok: false, message: `${refusal} The connection was not tested.` };
  try {
    const result = await workerPool.call(
      'ai',
      WORKER_OPS.ai.testConnection,
      { provider },
      { timeoutMs: TEST_TIMEOUT_MS },
    );
    log.info('provider test', { id: provider.id, ok: result.ok });
    return result;
  } catch (error) {
    return { ok: false, message: messageOf(error) };
  }
}

/** The same, and the provider keeps the models that answered. */
export async function testAndRefresh(id: string): Promise<ProviderTestResult> {
  const result = await testProvider(id);
  persistTestModels(id, result);
  return result;
}
