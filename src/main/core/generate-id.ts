/** Ids that one millisecond has room for. */
const IDS_PER_MILLISECOND = 1000;

let millisecond = 0;
const drawn = new Set<number>();

/**
 * A new id: the prefix, nine digits of the clock and three random ones. No two ids of a run are
 * equal. When a burst fills a millisecond, the ids after it take the next one, so the digits tell
 * neither time nor order.
 */
export function generateId(prefix: string): string {
  const now = Date.now();
  if (now > millisecond) {
    millisecond = now;
    drawn.clear();
  } else if (drawn.size === IDS_PER_MILLISECOND) {
    millisecond++;
    drawn.clear();
  }
  let number: number;
  do number = Math.floor(Math.random() * IDS_PER_MILLISECOND);
  while (drawn.has(number));
  drawn.add(number);
  const clock = String(millisecond).slice(-9);
  return `${prefix}${clock}${String(number).padStart(3, '0')}`;
}

let workerCalls = 0;
let metrics = 0;

export function generateWorkerCallId(): string {
  return `WC${process.pid.toString(36)}-${Date.now().toString(36)}-${(++workerCalls).toString(36)}`;
}

export function generateMetricId(): string {
  return `MT${Date.now().toString(36)}-${(++metrics).toString(36)}`;
}

/** Importing the same document again gives its chunks the same ids. */
export const generateChunkId = (documentId?: string, ordinal?: number): string =>
  documentId === undefined || ordinal === undefined
    ? generateId('KC')
    : `KC:${documentId}:${ordinal}`;
