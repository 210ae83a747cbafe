import {
  AGENT_PURPOSES,
  MODEL_CAPABILITIES,
  type AgentPurpose,
  type ModelClassifications,
} from '#shared/records/provider';

import { safeParse } from '../client';

/** The known purposes of a stored list, each once. */
export function parseAgentPurposes(json: string | null | undefined): AgentPurpose[] {
  return knownNames(safeParse<unknown>(json, []), AGENT_PURPOSES);
}

/** The entries that name a model and at least one capability; with a list of models, only those. */
export function normalizeModelClassifications(
  value: unknown,
  allowedModels?: readonly string[],
): ModelClassifications {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return {};
  const entries = Object.entries(value)
    .map(([model, names]) => [model.trim(), knownNames(names, MODEL_CAPABILITIES)] as const)
    .filter(([model, capabilities]) => model && capabilities.length > 0)
    .filter(([model]) => !allowedModels || allowedModels.includes(model));
  return Object.fromEntries(entries);
}

/** The known names of a list, each once, in its order. */
function knownNames<Name extends string>(list: unknown, known: readonly Name[]): Name[] {
  if (!Array.isArray(list)) return [];
  const names = list.flatMap((item) => known.filter((name) => name === item));
  return [...new Set(names)];
}
