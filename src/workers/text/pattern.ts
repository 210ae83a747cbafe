import { stopAfter, TimeLimitError } from '#node/stop-after';
import type { WorkspaceSearchOptions } from '#shared/worker-calls/text';

/** Letters, digits and "_". Patterns know only those of English as parts of words. */
const WORD = '[\\w\\u00c0-\\u024f\\u0370-\\u1fff\\u2c00-\\ud7ff]';

/** The pattern for a query. What is no regular expression stands for itself. */
export function toPattern(query: string, options: WorkspaceSearchOptions): RegExp {
  const flags = options.caseSensitive ? 'g' : 'gi';
  const source = (options.isRegex && compiledSource(query)) || RegExp.escape(query);
  return new RegExp(options.wholeWord ? `(?<!${WORD})(?:${source})(?!${WORD})` : source, flags);
}

function compiledSource(query: string): string | undefined {
  try {
    return new RegExp(query).source;
  } catch {
    return undefined;
  }
}

/** How long a pattern may work on one text. Some take years for a short line. */
const TIME_PER_TEXT_MS = 2000;
/** A limited run costs about a millisecond, so many texts share one. */
const BATCH_CHARACTERS = 4_000_000;
const BATCH_TEXTS = 1000;

/** Marks a text that the work gave up on. */
export const TOO_SLOW = Symbol('too slow');

/**
 * Does the same work on one text after the other, and gives up on those that take too long. Only
 * `work` can be interrupted: what the caller does with a result is never left half done. Begins no
 * further text after the deadline.
 */
export function* withTimeLimit<Item extends { readonly text: string }, Result>(
  items: Iterable<Item>,
  work: (item: Item) => Result,
  deadline = Infinity,
): Generator<[Item, Result | typeof TOO_SLOW]> {
  for (const batch of inBatches(items)) {
    const results: [Item, Result | typeof TOO_SLOW][] = [];
    const workOn = () => {
      for (const item of batch.slice(results.length)) results.push([item, work(item)]);
    };
    for (let item = batch[0]; item && Date.now() < deadline; item = batch[results.length]) {
      const before = results.length;
      // A text that came late in the batch is tried again with the whole time.
      if (!runLimited(workOn) && results.length === before) results.push([item, TOO_SLOW]);
    }
    yield* results;
    if (Date.now() >= deadline) return;
  }
}

function* inBatches<Item extends { readonly text: string }>(
  items: Iterable<Item>,
): Generator<Item[]> {
  let batch: Item[] = [];
  let characters = 0;
  for (const item of items) {
    batch.push(item);
    characters += item.text.length;
    if (characters < BATCH_CHARACTERS && batch.length < BATCH_TEXTS) continue;
    yield batch;
    batch = [];
    characters = 0;
  }
  if (batch.length > 0) yield batch;
}

/** Answers whether the function came to its end in time. */
function runLimited(run: () => void): boolean {
  try {
    stopAfter(TIME_PER_TEXT_MS, run);
    return true;
  } catch (error) {
    if (error instanceof TimeLimitError) return false;
    throw error;
  }
}
