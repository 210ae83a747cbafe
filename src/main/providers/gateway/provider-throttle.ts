import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { WORKER_CALL_CANCELLED } from '#shared/worker-protocol';

import { cancellableSleep } from '../../core/cancellable-sleep';
import { clearRateLimitMarks } from './rate-limit';

const MINUTE_MS = 60_000;
/** A little more than one window. Whoever has waited this long is let through. */
const MAX_WAIT_MS = 65_000;
const MIN_WAIT_MS = 250;

/** The requests of the last minute with their estimated tokens, the oldest first. */
type ProviderThrottleWindow = { readonly at: number; readonly tokens: number }[];

const windows = new Map<string, ProviderThrottleWindow>();

type Limits = Pick<ResolvedProvider, 'requestsPerMinute' | 'tokensPerMinute'>;

/** Waits until the limits of the user's plan admit one more request, and counts it. */
export async function acquireSlot(
  provider: Pick<ResolvedProvider, 'id'> & Limits,
  estTokens: number,
  signal?: AbortSignal,
): Promise<void> {
  if (!isLimit(provider.requestsPerMinute) && !isLimit(provider.tokensPerMinute)) return;
  for (let waited = 0; ;) {
    if (signal?.aborted) throw new Error(WORKER_CALL_CANCELLED);
    const now = Date.now();
    const window = windows.get(provider.id)?.filter(({ at }) => at > now - MINUTE_MS) ?? [];
    const wait = waitForRoom(window, provider, estTokens, now);
    if (wait === 0 || waited + wait > MAX_WAIT_MS) {
      window.push({ at: now, tokens: estTokens });
      windows.set(provider.id, window);
      return;
    }
    await cancellableSleep(wait, signal);
    waited += wait;
  }
}

/** How long to wait before the next look, or 0 when there is room now. */
function waitForRoom(
  window: ProviderThrottleWindow,
  { requestsPerMinute, tokensPerMinute }: Limits,
  estTokens: number,
  now: number,
): number {
  // A request that is larger than the limit itself would never fit.
  if (isLimit(tokensPerMinute) && estTokens > tokensPerMinute) return 0;
  const spent = window.reduce((sum, { tokens }) => sum + tokens, 0);
  const requestsBlock = isLimit(requestsPerMinute) && window.length >= requestsPerMinute;
  const tokensBlock = isLimit(tokensPerMinute) && spent + estTokens > tokensPerMinute;
  if (!requestsBlock && !tokensBlock) return 0;
  const oldest = window.find(({ tokens }) => requestsBlock || tokens > 0);
  return Math.max((oldest?.at ?? now) + MINUTE_MS - now, MIN_WAIT_MS);
}

function isLimit(limit: number | null): limit is number {
  return limit !== null && limit > 0;
}

/** Forgets what is known of one provider's limits, or of all. */
export function clearRateLimitState(providerId?: string): void {
  clearRateLimitMarks(providerId);
  if (providerId === undefined) windows.clear();
  else windows.delete(providerId);
}
