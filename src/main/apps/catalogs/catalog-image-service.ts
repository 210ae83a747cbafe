/*
 * Fetches pictures for catalogs and hands them out as base64 data addresses. A request is answered
 * from the cache where possible; otherwise the reach of the catalog is worked out and askAddress
 * loads the picture within the limits. Two pieces of module state outlive a call: the cache of
 * pictures and the set of allowed origins, which is replaced after a minute.
 */
import type { DestinationPolicy } from '#node/network/destination-guard';

import { catalogReach } from '../requests/app-reach';
import { askAddress } from '../requests/ask-address';

const LIMITS = {
  label: 'Catalog image URL',
  seconds: 15,
  maxBytes: 2_000_000,
  tooLarge: 'Catalog image is larger than the 2 MB limit.',
};
const MAX_CACHED_IMAGES = 64;
const ALLOWED_TYPES: readonly string[] = [
  'image/png',
  'image/jpeg',
  'image/gif',
  'image/webp',
  'image/avif',
  'image/svg+xml',
  'image/bmp',
  'image/x-icon',
];

/** Data addresses by the addresses that they were fetched from, the oldest first. */
const cache = new Map<string, string>();

/** The picture at an address, as a data address: windows show no others. */
export async function fetchCatalogImage(
  address: string,
  signal?: AbortSignal,
  catalogOf?: string,
): Promise<{ readonly dataUrl: string }> {
  const url = address.trim();
  if (url.startsWith('data:')) return { dataUrl: url };
  // A failed fetch throws before the cache is written, so the next call tries again.
  const dataUrl =
    cache.get(url) ?? (await fetchImage(url, await catalogReach(catalogOf, url), signal));
  cache.set(url, dataUrl);
  // Setting a known key keeps its place in a Map, so the 65th address pushes out the one stored
  // first, even if it was used a moment ago.
  if (cache.size > MAX_CACHED_IMAGES) cache.delete(cache.keys().next().value ?? '');
  return { dataUrl };
}

const POLICY_HOLDS_MS = 60_000;
let allowed = { origins: new Set<string>(), until: 0 };

/** A page shows many pictures of one host, which are one decision of the policy. */
function allowedOrigins(): Set<string> {
  const now = Date.now();
  // The minute runs from the call that made the set, and later calls do not extend it.
  if (now > allowed.until) allowed = { origins: new Set(), until: now + POLICY_HOLDS_MS };
  return allowed.origins;
}

function fetchImage(
  url: string,
  policy: DestinationPolicy,
  signal: AbortSignal | undefined,
): Promise<string> {
  const request: RequestInit = {
    headers: { accept: 'image/*' },
    credentials: 'omit',
    referrerPolicy: 'no-referrer',
  };
  return askAddress(
    url,
    request,
    { ...LIMITS, policy, signal, allowedOrigins: allowedOrigins() },
    async (response, bodyOf) => {
      const { ok, status, statusText, headers } = response;
      if (!ok) throw new Error(`Catalog image request failed with ${status} ${statusText}.`);
      // "image/PNG; q=1" becomes "image/png". Without the header the type is empty, which is
      // refused as unknown.
      const [type = ''] = (headers.get('content-type') ?? '').split(';');
      const mime = type.trim().toLowerCase();
      if (!ALLOWED_TYPES.includes(mime)) {
        throw new Error(`Catalog image is not an image (content type: ${mime || 'unknown'}).`);
      }
      return `data:${mime};base64,${(await bodyOf()).toString('base64')}`;
    },
  );
}
