/*
 * Fetches a picture and embeds it in a data URL, so showing it later needs no network. Any
 * failure, a cancellation included, is logged and gives undefined.
 */
import { orvaneFetch } from '#node/network/outbound-fetch';

import { createLogger } from '../core/logger';
import { readResponseBytesCapped } from '../http/read-response';

const log = createLogger('account');

const TIMEOUT_MS = 5000;
const MOST_BYTES = 500_000;

/** The picture of an account as a data URL. Without one its initials stand there. */
export async function loadPicture(
  address: string,
  cancelled: AbortSignal,
): Promise<string | undefined> {
  try {
    const response = await orvaneFetch(address, {
      signal: AbortSignal.any([cancelled, AbortSignal.timeout(TIMEOUT_MS)]),
    });
    // Drops parameters: 'image/png; charset=binary' becomes 'image/png', as the test below allows
    // no semicolon.
    const [type = ''] = (response.headers.get('content-type') ?? '').split(';');
    if (!response.ok || !/^image\/[\w.+-]+$/.test(type)) {
      // Lets go of a body that nobody will read.
      await response.body?.cancel();
      throw new Error(`It is no picture (${response.status}, ${type || 'no type'}).`);
    }
    const bytes = await readResponseBytesCapped(response, MOST_BYTES);
    return `data:${type};base64,${bytes.toString('base64')}`;
  } catch (error) {
    log.warn('Could not load the picture of the account', { error });
    return undefined;
  }
}
