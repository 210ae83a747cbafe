/*
 * Builds the catalogue shown for one runtime from what it has installed, what is published and how
 * much memory the machine has. The sources are asked at the same time, merged into one list with
 * an entry per tag, and given their stored capability profiles at the end. Names are compared in
 * canonical form throughout, so that differently written tags for one model meet.
 */
import { canonicalOllamaTag } from '#shared/ai/model-names';
import type {
  KnownModel,
  MachineMemory,
  OllamaCatalog,
  OllamaCatalogModel,
} from '#shared/records/local-model';

import { attachCapabilityProfiles } from '../providers/classification/classification-queue';
import { fetchInstalledModels, fetchRuntimeVersion, type InstalledModel } from './installed-models';
import { calculateCompatibility, estimateMinRamGb, machineMemory } from './model-fit';
import { fetchRemoteRegistry, isDefaultGemmaTag } from './published-models';
import type { RuntimeHeaders } from '../providers/runtime/runtime-request';

/** All models that a runtime has or could have, and how they fit this machine. Never fails. */
export async function getCatalog(baseUrl: string, headers: RuntimeHeaders): Promise<OllamaCatalog> {
  // No source needs the result of another, so the wait is as long as the slowest and not the sum.
  const [memory, installed, known, runtimeVersion] = await Promise.all([
    machineMemory(),
    fetchInstalledModels(baseUrl, headers),
    fetchRemoteRegistry(),
    fetchRuntimeVersion(baseUrl, headers),
  ]);
  const models = mergeModels(known, installed, memory, baseUrl);
  return attachCapabilityProfiles({ ...memory, models, targetBaseUrl: baseUrl, runtimeVersion });
}

/** The known models, then those that only the runtime knows. */
export function mergeModels(
  known: readonly KnownModel[],
  installed: readonly InstalledModel[],
  { systemRamGb, vramGb }: MachineMemory,
  baseUrl: string,
): OllamaCatalogModel[] {
  // A known phi4 and an installed phi4:latest share one canonical tag, so the installed one is not
  // listed a second time.
  const knownTags = new Set(known.map(({ tag }) => canonicalOllamaTag(tag)));
  const others = installed
    .filter(({ name }) => !knownTags.has(canonicalOllamaTag(name)))
    .map((model) => describeInstalled(model, baseUrl));
  // Of two names for one model, the first counts.
  const installedByTag = new Map(
    installed.toReversed().map((model) => [canonicalOllamaTag(model.name), model]),
  );
  // A known model keeps its published name, size and description, and takes only its installed
  // state and digest from the runtime.
  const entries = [...known, ...others].map((model): OllamaCatalogModel => {
    const found = installedByTag.get(canonicalOllamaTag(model.tag));
    return {
      ...model,
      isInstalled: found !== undefined,
      isDefault: model.isDefault || isDefaultGemmaTag(model.tag),
      compatibilityRating: calculateCompatibility(model.minRamGb, systemRamGb, vramGb),
      ...(found?.digest && { digest: found.digest }),
    };
  });
  // A tag that comes twice keeps its place and takes the later description.
  return [...new Map(entries.map((entry) => [entry.tag, entry])).values()];
}

function describeInstalled(
  { name, sizeBytes, parameterSize }: InstalledModel,
  baseUrl: string,
): KnownModel {
  // The runtime does not state a memory need, so it is estimated from the size: 5 GiB gives 8 GB.
  // An empty parameter size is treated like a missing one.
  return {
    name,
    tag: name,
    description: `Installed model on ${baseUrl} (${parameterSize || 'custom'}).`,
    sizeBytes,
    parameterSize: parameterSize || 'Custom',
    minRamGb: estimateMinRamGb(sizeBytes),
    category: 'general',
    isDefault: false,
  };
}
