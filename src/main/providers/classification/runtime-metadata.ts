/*
 * Reads the model list and the version of an Ollama runtime at the same time and reduces them to
 * the digest and version that a stored profile is compared with. Both requests share one deadline
 * and one cancellation, and if either fails, the whole inspection does.
 */
import { safeOutboundFetch } from '#node/network/safe-outbound-fetch';

import { readResponseTextCapped } from '../../http/read-response';
import { canonicalModel, type ModelRuntimeMetadata } from './profiles';

const METADATA_TIMEOUT_MS = 5000;
/** A list of thousands of models. */
const MOST_BYTES = 5_000_000;

interface Endpoint {
  readonly baseUrl: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly allowInsecureTls?: boolean;
}

/** Asks a local runtime which build of the model it has. Fails when it has none. */
export async function inspectOllamaMetadata(
  endpoint: Endpoint,
  model: string,
  cancelled: AbortSignal,
): Promise<ModelRuntimeMetadata> {
  const signal = AbortSignal.any([cancelled, AbortSignal.timeout(METADATA_TIMEOUT_MS)]);
  const [inventory, runtime] = await Promise.all([
    read(endpoint, '/api/tags', 'Ollama model inventory', signal),
    read(endpoint, '/api/version', 'Ollama runtime version', signal),
  ]);
  // Object turns null or a missing value into an empty object, so an answer of an unexpected shape
  // ends as "not installed" instead of a type error.
  const { models } = Object(inventory);
  // Both names are completed first, so "llama3" finds the entry "llama3:latest".
  const installed = (Array.isArray(models) ? models : []).find(
    (entry) => canonicalModel(String(Object(entry).name)) === canonicalModel(model),
  );
  if (!installed) throw new Error(`Ollama model "${model}" is not installed on this endpoint.`);
  // The fallbacks are the same on each call, so a runtime that reports no digest or version can
  // still match its stored profile.
  return {
    digest: textOf(installed.digest) || `unknown:${canonicalModel(model)}`,
    runtimeVersion: textOf(Object(runtime).version) || 'unknown',
  };
}

async function read(
  { baseUrl, headers, allowInsecureTls }: Endpoint,
  path: string,
  label: string,
  signal: AbortSignal,
): Promise<unknown> {
  const response = await safeOutboundFetch(
    `${baseUrl}${path}`,
    { headers, signal },
    { label, allowInsecureTls, isSensitiveHeader: (name) => isOwn(headers, name) },
  );
  if (!response.ok) {
    // The body of a refused request isn't read, so it is cancelled to let go of the connection.
    await response.body?.cancel();
    throw new Error(`${label} returned HTTP ${response.status}.`);
  }
  const { text } = await readResponseTextCapped(response, MOST_BYTES, { onOverflow: 'throw' });
  return JSON.parse(text);
}

/** The headers of an agent may hold its key under any name. */
const isOwn = (headers: Readonly<Record<string, string>>, name: string): boolean =>
  Object.keys(headers).some((own) => own.toLowerCase() === name.toLowerCase());

const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');
