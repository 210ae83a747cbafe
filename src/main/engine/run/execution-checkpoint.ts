import { SECRET_WORDS } from '#shared/redaction/known-secrets';
import { isSealed } from '#shared/redaction/sealed';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';
import type { ExecutionBag, Redact } from '#shared/workflow/step-context';

import { createLogger } from '../../core/logger';
import { openText, sealText } from '../../database/repos/sealed-text';
import { packValue, unpackRecord } from './packed-results';

/**
 * A run's data as text, from which a later run goes on. The prompt is never in it. Where a result holds
 * a secret, the text is encrypted: the later run needs the secret, and nobody else may read it.
 */

const log = createLogger('engine');

const SLOTS = [
  'repositoryUrl',
  'repositorySummary',
  'pdfText',
  'implementationPlan',
  'generatedTasks',
  'buildResult',
] as const satisfies readonly (keyof ExecutionBag)[];

export interface ExecutionCheckpoint extends Partial<Pick<ExecutionBag, (typeof SLOTS)[number]>> {
  /** The attempt that wrote it. Rounds of loops have none. */
  readonly resumeAttempt?: number;
  /** The attempt that began the run from its first step. All those since then belong together. */
  readonly firstAttempt?: number;
  readonly results: JsonRecord;
}

interface Writing {
  readonly resumeAttempt?: number;
  readonly firstAttempt?: number;
  /** Data that the reader will have anyway. Only what differs from it is written. */
  readonly known?: Partial<ExecutionBag>;
  /** Takes results that are to be kept by themselves, each as an entry that `joinState` puts back. */
  readonly apart?: ResultsApart;
}

export interface ResultsApart {
  /** Whether the result is kept already, as it is now. */
  has(key: string, value: unknown): boolean;
  /** Answers whether it takes the result. */
  take(key: string, value: unknown, entry: string): boolean;
}

/**
 * The text as it may be stored. `redact` tells whether there is a known secret in it; servers may have
 * given others, in cookies for one.
 */
export const sealState = (text: string, redact: Redact): string =>
  SECRET_WORDS.test(text) || redact(text) !== text ? sealText(text) : text;

/** Empty when it can no longer be read, which is no checkpoint. */
const openState = (stored: string): string => openText(stored, 'a saved run') ?? '';

/** A value that cannot be written is left out, with a warning. */
export function serializeBag(bag: ExecutionBag, writing: Writing): string {
  const { resumeAttempt, firstAttempt, known = {}, apart } = writing;
  const dropped: string[] = [];
  const entryOf = (name: string, value: unknown, place = ''): string[] => {
    try {
      const json: string | undefined = JSON.stringify(value);
      return json === undefined ? [] : [`${JSON.stringify(name)}:${json}`];
    } catch {
      dropped.push(place + name);
      return [];
    }
  };

  const { results } = bag;
  const shared: JsonRecord = known.results ?? {};
  // What is kept by itself cannot rely on what stands beside it, which may change.
  const container = apart ? {} : results;
  const entries = Object.entries(results).flatMap(([key, value]) => {
    if (Object.hasOwn(shared, key) && shared[key] === value) return [];
    if (apart?.has(key, value)) return [];
    const entry = entryOf(key, packValue(value, results, container), 'results.');
    return entry[0] && apart?.take(key, value, entry[0]) ? [] : entry;
  });
  const fields = [
    ...entryOf('resumeAttempt', resumeAttempt),
    ...entryOf('firstAttempt', firstAttempt),
    ...SLOTS.flatMap((slot) => (known[slot] === bag[slot] ? [] : entryOf(slot, bag[slot]))),
    `"results":{${entries.join(',')}}`,
  ];
  if (dropped.length > 0) {
    log.warn(
      `Execution bag has non-serializable fields — resume state is partial. Dropped: ${dropped.join(', ')}`,
    );
  }
  return `{${fields.join(',')}}`;
}

/** The whole of a stored state from which results were kept apart, to be stored in their place. */
export function joinState(stored: string, apart: readonly string[]): string {
  if (apart.length === 0) return stored;
  const end = '}}';
  const open = openState(stored).slice(0, -end.length);
  const written = open.endsWith('{') ? [] : [''];
  const text = open + [...written, ...apart.map(openState)].join(',') + end;
  return [stored, ...apart].some(isSealed) ? sealText(text) : text;
}

/** Null for a text that is no checkpoint. */
export function parseExecutionState(
  text: string | null,
  known?: JsonRecord,
): ExecutionCheckpoint | null {
  if (!text) return null;
  try {
    const state: unknown = JSON.parse(openState(text));
    if (!isRecord(state) || !isRecord(state.results)) return null;
    const { resumeAttempt } = state;
    if (resumeAttempt !== undefined && !isAttempt(resumeAttempt)) return null;
    return { ...state, results: unpackRecord(state.results, known) };
  } catch {
    return null;
  }
}

const isAttempt = (value: unknown): boolean => Number.isSafeInteger(value) && Number(value) >= 1;

/** The named slots of a checkpoint, for a new bag. */
export function checkpointSlots(
  checkpoint: ExecutionCheckpoint | null,
): Partial<Pick<ExecutionBag, (typeof SLOTS)[number]>> {
  return Object.fromEntries(
    SLOTS.flatMap((slot) => (checkpoint?.[slot] == null ? [] : [[slot, checkpoint[slot]]])),
  );
}
