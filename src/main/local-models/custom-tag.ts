/*
 * Tells how well a model would run here by asking the registry for its manifest, without fetching
 * the model itself. The tag is split into the parts of a manifest address, the layer sizes in the
 * answer are summed, and the sum gives a memory need that is rated against the RAM and video
 * memory of the machine. An invalid tag, a timeout, a refusal or an unreadable answer ends as a
 * size of null, with which the memory figures are still returned.
 */
import { orvaneFetch } from '#node/network/outbound-fetch';
import { canonicalOllamaTag } from '#shared/ai/model-names';
import { isValidModelName } from '#shared/providers';
import type { CustomTagEstimate } from '#shared/records/local-model';
import { parseJson } from '#shared/workflow/json-value';

import { readResponseTextCapped } from '../http/read-response';
import { calculateCompatibility, estimateMinRamGb, machineMemory } from './model-fit';
import { OLLAMA_REGISTRY } from './runtime-publisher';

const REGISTRY_MANIFEST_TIMEOUT_MS = 4000;
const MOST_MANIFEST_BYTES = 1024 * 1024;
const REGISTRY_NAME_PART_RE = /^[\w.-]{1,120}$/;

/** How a published model that is not in the catalogue would fit this machine. Never fails. */
export async function estimateCustomTagCompatibility(tag: string): Promise<CustomTagEstimate> {
  const [memory, sizeBytes] = await Promise.all([machineMemory(), estimateCustomTagSize(tag)]);
  if (sizeBytes === null) {
    return { ...memory, sizeBytes, minRamGb: null, compatibilityRating: null };
  }
  const minRamGb = estimateMinRamGb(sizeBytes);
  const { systemRamGb, vramGb } = memory;
  const compatibilityRating = calculateCompatibility(minRamGb, systemRamGb, vramGb);
  return { ...memory, sizeBytes, minRamGb, compatibilityRating };
}

/** Where the registry keeps a model: "phi4" is "library", "phi4", "latest". */
export function tagToManifestParts(tag: string): {
  readonly namespace: string;
  readonly repository: string;
  readonly version: string;
} {
  const canonical = canonicalOllamaTag(tag);
  // The canonical form has to contain a colon: with -1 here, slice(0, -1) would cut the last
  // letter off the name.
  const colon = canonical.lastIndexOf(':');
  const path = canonical.slice(0, colon);
  const slash = path.lastIndexOf('/');
  return {
    namespace: slash < 0 ? 'library' : path.slice(0, slash),
    repository: path.slice(slash + 1),
    version: canonical.slice(colon + 1),
  };
}

/** The bytes of a published model, or null when they cannot be told. */
async function estimateCustomTagSize(tag: string): Promise<number | null> {
  const { namespace, repository, version } = tagToManifestParts(tag);
  const isPart = (part: string) => REGISTRY_NAME_PART_RE.test(part);
  // Checked before the address is built, so that no part can bring in a slash or a query; a
  // namespace of two levels, 'a/b', gives null.
  if (!isValidModelName(tag) || ![namespace, repository, version].every(isPart)) return null;
  try {
    const response = await orvaneFetch(
      `${OLLAMA_REGISTRY}/v2/${namespace}/${repository}/manifests/${version}`,
      {
        headers: { accept: 'application/vnd.docker.distribution.manifest.v2+json' },
        signal: AbortSignal.timeout(REGISTRY_MANIFEST_TIMEOUT_MS),
      },
    );
    const limit = { onOverflow: 'throw' } as const;
    const { text } = await readResponseTextCapped(response, MOST_MANIFEST_BYTES, limit);
    return response.ok ? sizeOfLayers(Object(parseJson(text)).layers) : null;
  } catch {
    return null;
  }
}

function sizeOfLayers(layers: unknown): number | null {
  const sizes = (Array.isArray(layers) ? layers : []).map((layer) => Number(Object(layer).size));
  // Sizes of 100, '50' and a missing one arrive as 100, 50 and NaN and add up to 150; a sum of 0
  // becomes null, as it tells nothing.
  const known = sizes.filter((size) => Number.isFinite(size) && size > 0);
  return known.reduce((sum, size) => sum + size, 0) || null;
}
