/*
 * Tells whether a webhook address of the relay still works by asking for the health path below it.
 * An address without the relay's path counts as fine, and no request is made for it. Whatever
 * throws on the way, from an unparsable address to a timeout, ends as a result with ok false, so
 * callers read the message instead of catching.
 */
import { safeOutboundFetch } from '#node/network/safe-outbound-fetch';
import { messageOf } from '#shared/errors';
import { parseJson, recordOf } from '#shared/workflow/json-value';

import { readResponseTextCapped } from '../../http/read-response';

const TIMEOUT_MS = 10_000;
const MOST_BYTES = 64 * 1024;
const RELAY_PATH = /\/api\/v1\/relay\/webhooks\/[^/]+\/[^/]+$/;

/** Asks the relay whether it still takes deliveries at an address that a service has. */
export async function checkRelayUrl(address: string): Promise<{ ok: boolean; message: string }> {
  try {
    const url = new URL(address);
    const [path] = RELAY_PATH.exec(url.pathname) ?? [];
    if (!path) return { ok: true, message: 'Webhook URL is not a managed relay URL.' };
    const response = await safeOutboundFetch(
      `${url.origin}${path}/health`,
      { headers: { accept: 'application/json' }, signal: AbortSignal.timeout(TIMEOUT_MS) },
      { label: 'Relay trigger URL' },
    );
    // Truncating keeps an overlong body from throwing, which would report an address as broken
    // although its status was fine.
    const { text } = await readResponseTextCapped(response, MOST_BYTES, { onOverflow: 'truncate' });
    if (response.ok) return { ok: true, message: 'Managed relay URL is active.' };
    const { message } = recordOf(parseJson(text));
    return {
      ok: false,
      message:
        typeof message === 'string' && message
          ? message
          : `Managed relay URL is not active (${response.status}).`,
    };
  } catch (error) {
    return { ok: false, message: `Could not validate managed relay URL: ${messageOf(error)}` };
  }
}
