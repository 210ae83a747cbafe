import { isRecord, type JsonRecord } from '#shared/workflow/json-value';
import type { ExecutionBag } from '#shared/workflow/step-context';

import { createLogger } from '../../core/logger';
import { packValue, unpackRecord } from './packed-results';

/** A run's data as text, from which a later run goes on. Secrets and the prompt are never in it. */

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
  readonly results: JsonRecord;
}

interface Writing {
  readonly resumeAttempt?: number;
  /** Results that the reader will have anyway. Only what differs from them is written. */
  readonly known?: JsonRecord;
}

/** Undefined when it cannot be written. A value that cannot be is left out, with a warning. */
export function serializeBag(bag: ExecutionBag, { resumeAttempt, known }: Writing): string {
  const dropped: string[] = [];
  const written = (entries: readonly (readonly [name: string, value: unknown])[], place = '') =>
    entries.flatMap(([name, value]) => {
      try {
        const json: string | undefined = JSON.stringify(value);
        return json === undefined ? [] : [`${JSON.stringify(name)}:${json}`];
      } catch {
        dropped.push(place + name);
        return [];
      }
    });

  const results = Object.entries(bag.results)
    .filter(([key, value]) => !known || !Object.hasOwn(known, key) || known[key] !== value)
    .map(([key, value]) => [key, packValue(value, bag.results)] as const);
  const fields = [
    ...written([
      ['resumeAttempt', resumeAttempt],
      ...SLOTS.map((slot) => [slot, bag[slot]] as const),
    ]),
    `"results":{${written(results, 'results.').join(',')}}`,
  ];
  if (dropped.length > 0) {
    log.warn(
      `Execution bag has non-serializable fields — resume state is partial. Dropped: ${dropped.join(', ')}`,
    );
  }
  return `{${fields.join(',')}}`;
}

/** Null for a text that is no checkpoint. */
export function parseExecutionState(
  text: string | null,
  known?: JsonRecord,
): ExecutionCheckpoint | null {
  if (!text) return null;
  try {
    const state: unknown = JSON.parse(text);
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
