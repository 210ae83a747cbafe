/*
 * Reads what an Ollama runtime reports about itself, treating the answers as unchecked data. The
 * model list and the version are fetched separately, and malformed parts are dropped or turned
 * into null instead of raising an error here.
 */
import { isValidModelName } from '#shared/providers';

import { askRuntime, type RuntimeHeaders } from '../providers/runtime/runtime-request';

export interface InstalledModel {
  readonly name: string;
  readonly sizeBytes: number;
  readonly parameterSize?: string;
  readonly digest?: string;
}

/** The models that a runtime has. None when it does not answer. */
export async function fetchInstalledModels(
  baseUrl: string,
  headers: RuntimeHeaders,
): Promise<InstalledModel[]> {
  const { models } = await askRuntime(baseUrl, '/api/tags', headers);
  const found = (Array.isArray(models) ? models : []).flatMap(readInstalledModel);
  // Of two entries with the same trimmed name, the Map keeps the place of the first and the data
  // of the last.
  return [...new Map(found.map((model) => [model.name, model])).values()];
}

function readInstalledModel(entry: unknown): InstalledModel[] {
  // Object() turns null or undefined into an empty object, so the destructuring cannot throw and
  // the name check rejects the entry.
  const { name, size, digest, details } = Object(entry);
  if (typeof name !== 'string' || !isValidModelName(name)) return [];
  if (!Number.isFinite(size) || size < 0) return [];
  const { parameter_size: parameterSize } = Object(details);
  return [
    {
      name: name.trim(),
      sizeBytes: size,
      ...(typeof parameterSize === 'string' && { parameterSize }),
      ...(typeof digest === 'string' && { digest }),
    },
  ];
}

export async function fetchRuntimeVersion(
  baseUrl: string,
  headers: RuntimeHeaders,
): Promise<string | null> {
  const { version } = await askRuntime(baseUrl, '/api/version', headers);
  // A blank version counts as none.
  return (typeof version === 'string' && version.trim()) || null;
}
