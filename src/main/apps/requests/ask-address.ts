import type { DestinationPolicy } from '#node/network/destination-guard';
import { withinTime } from '#node/within-time';

import { fetchWithValidatedRedirects } from '../../http/fetch-with-validated-redirects';
import { readResponseBytesCapped } from '../../http/read-response';
import { staysWithConnector } from '../../integrations/runtime/connector-headers';

interface AddressLimits {
  /** Names the address in every message: "Catalog image URL". */
  readonly label: string;
  readonly seconds: number;
  readonly maxBytes: number;
  readonly tooLarge: string;
  readonly signal?: AbortSignal | undefined;
  readonly policy?: DestinationPolicy;
  /** The origins that the user's policy allowed a moment ago. */
  readonly allowedOrigins?: Set<string>;
}

/**
 * Asks an address that stands in a form or in a catalog. `read` makes the result of the answer, whose
 * body comes up to its limit only. All of it has to be done in time.
 */
export async function askAddress<Result>(
  address: string,
  request: RequestInit,
  { label, seconds, maxBytes, tooLarge, signal, policy = {}, allowedOrigins }: AddressLimits,
  read: (response: Response, body: () => Promise<Buffer>) => Result | Promise<Result>,
): Promise<Result> {
  const url = new URL(address);
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new Error(`${label} must use HTTP or HTTPS.`);
  }
  const timeoutMessage = `${label} did not answer within ${seconds} seconds.`;
  return withinTime({ ms: seconds * 1000, timeoutMessage, signal }, async (ending) => {
    const response = await fetchWithValidatedRedirects(
      url,
      { ...request, signal: ending },
      { label, policy, isSensitiveHeader: staysWithConnector, allowedOrigins },
    );
    try {
      return await read(response, () =>
        readResponseBytesCapped(response, maxBytes, () => tooLarge),
      );
    } finally {
      // A body that nobody reads to its end holds its connection.
      if (!response.bodyUsed) await response.body?.cancel().catch(() => {});
    }
  });
}
