/*
 * Keeps a capped list of recent provider failures, held in memory and mirrored as JSON in the
 * settings. The first access loads the stored list, and from then on memory is what readers see.
 * Each change builds a new list and writes it out whole. Trouble with reading or writing is logged
 * and not thrown, so a failing store doesn't hide the provider error being recorded.
 */
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import type { ProviderStats } from '#shared/records/provider';
import type { WorkerOperation } from '#shared/worker-calls/operations';

import { createLogger } from '../../core/logger';
import { settingsRepo } from '../../database/repos/settings-repo';
import { countProviderError } from './ai-metrics';

const PROVIDER_ERROR_LOG_KEY = 'provider.recentErrors.v1';
const MAX_PROVIDER_ERRORS = 200;
/** Some providers answer with a whole web page. */
const MAX_MESSAGE_LENGTH = 2000;

const log = createLogger('ai-gateway');

export type ProviderErrorEntry = ProviderStats['recentErrors'][number];

/** The newest first. Read from the settings when it is first needed. */
let entries: readonly ProviderErrorEntry[] | undefined;

/** The latest errors of one provider, or of all, the newest first. */
export function getRecentProviderErrors(providerId?: string): ProviderErrorEntry[] {
  return load().filter((entry) => providerId === undefined || entry.providerId === providerId);
}

export function clearRecentProviderErrors(): void {
  // Stores an empty list instead of resetting the variable to undefined, which would make the next
  // access read the settings again.
  store([], 'Could not persist the cleared provider error log');
}

export function recordProviderError(
  { id: providerId, providerName }: Pick<ResolvedProvider, 'id' | 'providerName'>,
  op: WorkerOperation,
  message: string,
): void {
  countProviderError(providerId);
  const entry = {
    providerId,
    providerName,
    op,
    message: message.slice(0, MAX_MESSAGE_LENGTH),
    at: new Date().toISOString(),
  };
  // The new entry goes in front and the cut drops from the end: with 200 entries stored, the
  // oldest one falls out.
  const latest = [entry, ...load()].slice(0, MAX_PROVIDER_ERRORS);
  store(latest, 'Could not persist the provider error log');
}

function load(): readonly ProviderErrorEntry[] {
  // An empty list isn't nullish, so the settings are read once even if they held nothing.
  entries ??= read();
  return entries;
}

function read(): ProviderErrorEntry[] {
  try {
    const stored: unknown = JSON.parse(settingsRepo.get(PROVIDER_ERROR_LOG_KEY) ?? '[]');
    return Array.isArray(stored) ? stored.filter(isEntry) : [];
  } catch (error) {
    log.warn('Could not restore the provider error log', { error });
    return [];
  }
}

function isEntry(value: unknown): value is ProviderErrorEntry {
  // Object() turns null or undefined into an empty object, which keeps the destructuring from
  // throwing. Only the two fields tested here are guaranteed; the others are taken as stored.
  const { providerId, message }: Partial<Record<string, unknown>> = Object(value);
  return typeof providerId === 'string' && typeof message === 'string';
}

/** What cannot be stored lasts until the application ends. */
function store(latest: readonly ProviderErrorEntry[], warning: string): void {
  // Set before the write, so that readers see the new list even if the write fails.
  entries = latest;
  try {
    settingsRepo.set(PROVIDER_ERROR_LOG_KEY, JSON.stringify(latest));
  } catch (error) {
    log.warn(warning, { error });
  }
}
