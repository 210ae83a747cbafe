import {
  askAgainFor,
  hideValue,
  isHiddenValue,
  isTypedSecret,
} from '#shared/connectors/secret-values';
import type { ExtraHeader, ProviderConfig, StoredProvider } from '#shared/records/provider';

import { keyRefusal } from './key-origin';

/** An agent as windows get it: with dots in place of keys that were typed in as headers. */
export const redactProvider = <Provider extends Pick<ProviderConfig, 'extraHeaders'>>(
  provider: Provider,
): Provider => ({
  ...provider,
  extraHeaders: provider.extraHeaders.map((header) =>
    header.value && isTypedSecret(header) ? { ...header, value: hideValue(header.value) } : header,
  ),
});

/** Puts the stored keys in place of the dots, as long as they go to the server that they are for. */
export function withKeptHeaders(
  headers: readonly ExtraHeader[],
  baseUrl: string,
  stored: Pick<StoredProvider, 'extraHeaders' | 'baseUrl'> | null,
): readonly ExtraHeader[] {
  return headers.map((header) => {
    if (!isHiddenValue(header.value)) return header;
    const key = header.key.trim();
    const own = stored?.extraHeaders.find((known) => known.key === key);
    if (stored && own && !keyRefusal(stored.baseUrl, baseUrl)) return own;
    throw new Error(askAgainFor(key));
  });
}
