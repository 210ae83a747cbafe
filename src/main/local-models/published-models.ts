/*
 * Supplies the list of models that can be installed, from the cloud service when it is due to be
 * asked and otherwise from the settings or the built-in list. A good answer is stored with its
 * time, and a failure stores only its own time, so both limits on asking outlast a restart. Rows
 * from the network and from the settings pass the same parser, which repairs or drops what it
 * cannot use. Callers receive a list in each of these cases and no error from the request.
 */
import { MODEL_CATEGORIES, type KnownModel } from '#shared/records/local-model';
import { orvaneFetch } from '#node/network/outbound-fetch';
import { messageOf } from '#shared/errors';
import { parseJson } from '#shared/workflow/json-value';

import { createLogger } from '../core/logger';
import { settingsRepo } from '../database/repos/settings-repo';
import { readResponseTextCapped } from '../http/read-response';
import { CLOUD_ADDRESS } from '../network/cloud-address';
import { CURATED_OLLAMA_MODELS } from './curated-models';
import { estimateMinRamGb } from './model-fit';

// The catalogue of the models that can be installed, from the cloud service.

export const CATALOG_CACHE_KEY = 'ollama.catalog.remote.v1';
/**
 * Holds the time of the last failure in milliseconds, as text.
 */
export const CATALOG_FAILURE_KEY = 'ollama.catalog.remote.failedAt';

const MINUTE_MS = 60_000;
const REGISTRY_TIMEOUT_MS = 4000;
const CATALOG_CACHE_TTL_MS = 24 * 60 * MINUTE_MS;
const CATALOG_RETRY_AFTER_FAILURE_MS = 60 * MINUTE_MS;
const MAX_REGISTRY_MODELS = 500;
const MOST_ANSWER_BYTES = 8 * 1024 * 1024;

const log = createLogger('ollama-catalog');

/** Asks at most once a day, and once an hour while that fails. Old rows are better than none. */
export async function fetchRemoteRegistry(): Promise<readonly KnownModel[]> {
  const cached = readCachedRegistry();
  // Say the stored rows are 25 hours old and the last failure 10 minutes: they are not fresh, but
  // asking is held back, so the old rows are returned without a request.
  const isFresh = cached && Date.now() - cached.timestamp < CATALOG_CACHE_TTL_MS;
  const isHeldBack = Date.now() - readCatalogFailureAt() < CATALOG_RETRY_AFTER_FAILURE_MS;
  const fetched = isFresh || isHeldBack ? undefined : await askCloud();
  return fetched ?? cached?.data ?? CURATED_OLLAMA_MODELS;
}

async function askCloud(): Promise<readonly KnownModel[] | undefined> {
  // An override that is blank after trimming counts as not set.
  const url =
    process.env['ORVANE_OLLAMA_CATALOG_URL']?.trim() ||
    `${CLOUD_ADDRESS}/api/v1/ollama/models-catalog`;
  try {
    // Thrown inside the try, so a refused address is logged and held back for an hour like a
    // failed request.
    if (!isTrustedRegistryUrl(url)) throw new Error('Ollama registry URL is not trusted.');
    const signal = AbortSignal.timeout(REGISTRY_TIMEOUT_MS);
    // The address was checked before the request only, so a redirect must fail; it could lead to a
    // host that was never checked.
    const response = await orvaneFetch(url, { signal, redirect: 'error' });
    const limit = { onOverflow: 'throw' } as const;
    // An answer above 8 MiB throws instead of being cut, as half a JSON text would be of no use.
    const { text } = await readResponseTextCapped(response, MOST_ANSWER_BYTES, limit);
    if (!response.ok) throw new Error(`registry HTTP ${response.status}`);
    const data = parseRegistryModels(parseJson(text));
    // An empty result counts as a failure, so it never replaces the good rows stored earlier.
    if (data.length > 0) {
      store(CATALOG_CACHE_KEY, JSON.stringify({ timestamp: Date.now(), data }));
      store(CATALOG_FAILURE_KEY, '');
      return data;
    }
    log.warn('Remote Ollama catalog returned no usable models; using fallback catalog', { url });
  } catch (error) {
    log.warn('Could not reach remote Ollama catalog API; using fallback catalog', {
      error: messageOf(error),
      retryAfterMinutes: CATALOG_RETRY_AFTER_FAILURE_MS / MINUTE_MS,
    });
  }
  // Reached both after an error and after an answer without usable rows.
  store(CATALOG_FAILURE_KEY, String(Date.now()));
  return undefined;
}

export function isTrustedRegistryUrl(address: string): boolean {
  const url = URL.parse(address);
  const hosts = [URL.parse(CLOUD_ADDRESS)?.hostname, 'localhost', '127.0.0.1'];
  return url?.protocol === 'https:' && hosts.includes(url.hostname);
}

/** The usable rows of a catalogue. What else they hold does not count. */
export function parseRegistryModels(body: unknown): KnownModel[] {
  // Accepts a bare array as well as an object with a models array; null and other shapes give no
  // rows.
  const rows: unknown = Array.isArray(body) ? body : Object(body).models;
  // The cut comes before the reading, so unusable rows among the first 500 are not made up for by
  // later ones.
  return (Array.isArray(rows) ? rows : []).slice(0, MAX_REGISTRY_MODELS).flatMap(readRow);
}

function readRow(row: unknown): KnownModel[] {
  const fields: Readonly<Record<string, unknown>> = Object(row);
  const tag = textOf(fields['tag']).trim();
  // The blanks at the ends are already gone, so one inside the tag rejects the row, as do an empty
  // tag and one above 120 characters.
  if (!/^[\w./:-]{1,120}$/.test(tag)) return [];
  // Without a usable size this is 0, and the estimate below then falls back to its minimum of 4
  // GB.
  const sizeBytes = amountOf(fields['sizeBytes']) ?? amountOf(fields['size']) ?? 0;
  return [
    {
      tag,
      name: textOf(fields['name']).trim() || tag,
      description:
        typeof fields['description'] === 'string'
          ? fields['description'].slice(0, 500)
          : 'Community model available through Ollama.',
      sizeBytes,
      parameterSize:
        typeof fields['parameterSize'] === 'string'
          ? fields['parameterSize'].slice(0, 32)
          : 'Custom',
      minRamGb: amountOf(fields['minRamGb']) ?? estimateMinRamGb(sizeBytes),
      category: MODEL_CATEGORIES.find((name) => name === fields['category']) ?? 'general',
      isDefault: fields['isDefault'] === true || isDefaultGemmaTag(tag),
    },
  ];
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/**
 * Zero, negative and non-finite numbers count as missing, so that the ?? chains above move on to
 * the next source.
 */
const amountOf = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : undefined;

/** The models that are good to begin with. */
export const isDefaultGemmaTag = (tag: string): boolean => /^gemma[23]?(?::|$)/i.test(tag);

function readCachedRegistry() {
  const { timestamp, data } = Object(parseJson(read(CATALOG_CACHE_KEY)));
  // Stored rows are parsed again, because settings may hold rows that today's rules would not
  // accept.
  const rows = Array.isArray(data) ? parseRegistryModels(data) : [];
  // Without a numeric time or a single usable row the cache counts as absent, and the built-in
  // list can take its place.
  return typeof timestamp === 'number' && rows.length > 0 ? { timestamp, data: rows } : undefined;
}

/** 0 when nothing failed. A time to come is a fault of the clock. */
function readCatalogFailureAt(): number {
  const failedAt = Number(read(CATALOG_FAILURE_KEY));
  return failedAt > 0 && failedAt <= Date.now() ? failedAt : 0;
}

function read(key: string): string {
  // A setting that cannot be read is treated like one that was never stored.
  try {
    return settingsRepo.get(key) ?? '';
  } catch {
    return '';
  }
}

/** What cannot be kept is asked for again. */
function store(key: string, value: string): void {
  // The fetched rows are still returned to the caller when storing them fails.
  try {
    settingsRepo.set(key, value);
  } catch (error) {
    log.warn('Could not keep the catalogue of local models', { error });
  }
}
