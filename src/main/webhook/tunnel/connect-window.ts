import { setTimeout as pause } from 'node:timers/promises';

import { createLogger } from '../../core/logger';
import { openTunnel, type TunnelOptions } from './open-tunnel';

const CONNECT_TIMEOUT_MS = 20_000;
const RETRY_DELAY_MS = 1500;
/** What has to be left of the time for another try. */
const RETRY_MARGIN_MS = 3000;
/** What is kept for a try at any other address. */
const FALLBACK_RESERVE_MS = RETRY_DELAY_MS + RETRY_MARGIN_MS;

const log = createLogger('webhook-tunnel');

export interface OpenTunnel {
  readonly url: string;
  close(): void;
}

/**
 * Opens a tunnel within 20 seconds: at the wanted subdomain if it can be had, else at any. After a
 * failure nothing of it is left open.
 */
export async function connectWithinWindow(
  { signal, ...options }: TunnelOptions,
  { fallback = true } = {},
): Promise<OpenTunnel> {
  const life = new AbortController();
  const end = () => life.abort();
  const deadline = Date.now() + CONNECT_TIMEOUT_MS;
  const timer = setTimeout(
    () => life.abort(new Error(unreachableMessage(options.proxy !== null))),
    CONNECT_TIMEOUT_MS,
  );
  if (signal.aborted) end();
  signal.addEventListener('abort', end, { once: true });

  const series = async (subdomain: string | undefined, margin: number): Promise<string> => {
    for (;;) {
      try {
        return await openTunnel({ ...options, subdomain, signal: life.signal });
      } catch (error) {
        const remaining = deadline - Date.now();
        if (life.signal.aborted || remaining < RETRY_DELAY_MS + margin) throw error;
        log.info('Tunnel handshake failed; retrying within the connect window', {
          error,
          remaining,
        });
        await pause(RETRY_DELAY_MS, undefined, { signal: life.signal });
      }
    }
  };
  const open = async (): Promise<string> => {
    const { subdomain } = options;
    if (!subdomain || !fallback) return series(subdomain, RETRY_MARGIN_MS);
    try {
      return await series(subdomain, RETRY_MARGIN_MS + FALLBACK_RESERVE_MS);
    } catch (error) {
      if (life.signal.aborted || deadline - Date.now() < FALLBACK_RESERVE_MS) throw error;
      log.warn(
        'Stable subdomain unavailable; falling back to a fresh one for this connect window',
        {
          subdomain,
          error,
        },
      );
      return series(undefined, RETRY_MARGIN_MS);
    }
  };

  try {
    const url = await open();
    life.signal.throwIfAborted();
    return {
      url,
      close() {
        signal.removeEventListener('abort', end);
        end();
      },
    };
  } catch (error) {
    signal.removeEventListener('abort', end);
    const reason: unknown = life.signal.aborted ? life.signal.reason : error;
    end();
    throw reason;
  } finally {
    clearTimeout(timer);
  }
}

function unreachableMessage(hasProxy: boolean): string {
  const silence = `The tunnel service did not respond within ${CONNECT_TIMEOUT_MS / 1000}s.`;
  return hasProxy
    ? `${silence} This machine reaches the internet through a proxy, but the proxy did not open the temporary tunnel connection. Check proxy authentication and whether CONNECT to the relay port is allowed.`
    : `${silence} It looks unreachable from this network — a VPN, proxy or firewall commonly blocks it.`;
}
