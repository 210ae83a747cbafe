import { isSameServer } from '#shared/git/remote-address';
import type { ProviderName } from '#shared/providers';

/** Many servers of these kinds take calls without a key. */
const KEYLESS: readonly ProviderName[] = ['OLLAMA', 'CUSTOM'];

export const needsKey = (providerName: ProviderName): boolean => !KEYLESS.includes(providerName);

/** Why a stored key may not go to a new address: it belongs to the server that it was entered for. */
export function keyRefusal(stored: string, address: string): string | undefined {
  const [old, next] = [URL.parse(stored), URL.parse(address)];
  if (stored === address || (old && next && isSameServer(old, next))) return undefined;
  return `The stored API key belongs to ${old?.host ?? stored}. Enter the key for ${next?.host ?? address}.`;
}
