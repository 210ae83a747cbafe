import { outboundFetch } from '#node/network/outbound-fetch';
import { parseJson, recordOf } from '#shared/workflow/json-value';

import { readResponseTextCapped } from '../http/read-response';
import { CLOUD_ADDRESS } from '../network/cloud-address';
import type { Machine } from './release-offer';
import { requestFailure, UpdateFailure } from './update-failure';

const REQUEST_TIMEOUT_MS = 5000;
const MOST_ANSWER_BYTES = 1024 * 1024;

/** The server answered, and refused. */
export class RejectedCheck extends Error {}

/** The manifest of the newest release, or undefined when there is none on offer. */
export async function askForRelease(
  currentVersion: string,
  platform: Machine['platform'],
): Promise<unknown> {
  const url = new URL(
    process.env['ORVANE_UPDATE_MANIFEST_URL'] || `${CLOUD_ADDRESS}/api/v1/updates/desktop/latest`,
  );
  url.searchParams.set('currentVersion', currentVersion);
  url.searchParams.set('platform', platform);
  const { status, text } = await request(url).catch((cause: unknown) => {
    throw requestFailure(cause);
  });
  if (status >= 500) {
    throw new UpdateFailure(
      'SERVER_UNAVAILABLE',
      'The update server is temporarily unavailable. Try again later.',
    );
  }
  if (status === 204 || status === 404) return undefined;
  if (status !== 200) throw requestFailure(new Error(`The update server answered ${status}.`));
  // A text that is no JSON is no manifest, and no "nothing new" either.
  return text.trim() ? unwrap(parseJson(text) ?? null) : undefined;
}

async function request(url: URL): Promise<{ status: number; text: string }> {
  const response = await outboundFetch(url, { signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) });
  const { status } = response;
  if (status === 200) {
    const limit = { onOverflow: 'throw' } as const;
    return {
      status,
      text: (await readResponseTextCapped(response, MOST_ANSWER_BYTES, limit)).text,
    };
  }
  await response.body?.cancel();
  return { status, text: '' };
}

/** The server may put the manifest into an envelope, which also tells of a refusal. */
function unwrap(body: unknown): unknown {
  const envelope = recordOf(body);
  if (!('data' in envelope)) return body;
  const { success, data, message, error, code } = envelope;
  if (success !== false) return data;
  const reason = [message, error, code].find((text) => typeof text === 'string' && text);
  throw new RejectedCheck(String(reason ?? 'The update server rejected the update check.'));
}
