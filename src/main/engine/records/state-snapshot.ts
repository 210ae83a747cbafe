import { REDACTED, SENSITIVE_NAME } from '#shared/redaction/known-secrets';
import { startOf } from '#shared/text/start-of';
import { isRecord, type JsonRecord } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';
import type { Redact } from '#shared/workflow/step-context';

/** Copies of a run's data for its records: small, whatever the data holds, and without secrets. */

export interface ExecutionSnapshot {
  readonly version: 1;
  readonly state: JsonRecord;
  /** Where something was cut, such as "$.report.rows[3].title". */
  readonly truncatedPaths: readonly string[];
}

const LIMITS = {
  depth: 8,
  arrayItems: 100,
  objectKeys: 200,
  stringLength: 4000,
  /** Characters of text in one snapshot. */
  budget: 96_000,
  /** Values in one snapshot: numbers cost no characters, and yet a million of them are too many. */
  values: 20_000,
  paths: 500,
} as const;

/** A secret that begins before the cut of a long text is still found as a whole. */
const LONGEST_SECRET = 20_000;

export function createExecutionStateSnapshot(value: unknown, redact: Redact): ExecutionSnapshot {
  const walk = new SnapshotWalk(redact);
  const state = walk.sanitize(value, '$', '', 0);
  return {
    version: 1,
    state: isRecord(state) ? state : {},
    truncatedPaths: [...walk.truncatedPaths],
  };
}

export const createExecutionOutputSnapshot = (value: unknown, redact: Redact): JsonRecord =>
  createExecutionStateSnapshot(value, redact).state;

class SnapshotWalk {
  readonly truncatedPaths = new Set<string>();
  readonly #met = new Set<object>();
  readonly #redact: Redact;
  #budget: number = LIMITS.budget;
  #values: number = LIMITS.values;

  constructor(redact: Redact) {
    this.#redact = redact;
  }

  sanitize(value: unknown, path: string, key: string, depth: number): unknown {
    this.#values--;
    if (SENSITIVE_NAME.test(key)) return REDACTED;
    if (typeof value === 'string') return this.#text(value, path);
    if (typeof value === 'bigint') return String(value);
    if (typeof value === 'function' || typeof value === 'symbol') return `[${typeof value}]`;
    if (typeof value !== 'object' || value === null) return value;
    const bytes = byteLength(value);
    if (bytes !== undefined) return this.#marker(`[binary omitted: ${bytes} bytes]`, path);
    if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : value.toISOString();
    if (depth >= LIMITS.depth) return this.#marker('[maximum depth reached]', path);
    if (this.#met.has(value)) return this.#marker('[circular reference]', path);
    this.#met.add(value);
    return Array.isArray(value)
      ? this.#list(value, path, key, depth)
      : this.#record(value, path, depth);
  }

  #text(value: string, path: string): string {
    const seen = LIMITS.stringLength + LONGEST_SECRET;
    const unseen = Math.max(0, value.length - seen);
    const text = this.#redact(unseen ? value.slice(0, seen) : value);
    const cut = text.length + unseen - LIMITS.stringLength;
    if (cut <= 0) {
      this.#budget -= text.length;
      return text;
    }
    return this.#marker(`${startOf(text, LIMITS.stringLength)}… [truncated ${cut} chars]`, path);
  }

  #list(list: readonly unknown[], path: string, key: string, depth: number): unknown[] {
    const copy: unknown[] = [];
    for (const item of list.slice(0, LIMITS.arrayItems)) {
      if (this.#isFull()) break;
      copy.push(this.sanitize(item, `${path}[${copy.length}]`, key, depth + 1));
    }
    const omitted = list.length - copy.length;
    if (omitted > 0) {
      this.#cut(path);
      copy.push(`[${omitted} more items omitted]`);
    }
    return copy;
  }

  #record(record: object, path: string, depth: number): JsonRecord {
    const copy: JsonRecord = {};
    const entries = Object.entries(record);
    let written = 0;
    for (const [key, value] of entries.slice(0, LIMITS.objectKeys)) {
      if (this.#isFull()) break;
      const entryPath = `${path}.${key}`;
      if (unsafeVariableKeys.has(key)) {
        this.#cut(entryPath);
        continue;
      }
      copy[key] = this.sanitize(value, entryPath, key, depth + 1);
      written++;
    }
    if (written < entries.length) {
      this.#cut(path);
      copy.__orvaneOmittedKeys = entries.length - written;
    }
    return copy;
  }

  #isFull(): boolean {
    return this.#budget <= 0 || this.#values <= 0;
  }

  #marker(text: string, path: string): string {
    this.#cut(path);
    this.#budget -= text.length;
    return text;
  }

  #cut(path: string): void {
    if (this.truncatedPaths.size < LIMITS.paths) this.truncatedPaths.add(path);
  }
}

function byteLength(value: object): number | undefined {
  return value instanceof ArrayBuffer || ArrayBuffer.isView(value) ? value.byteLength : undefined;
}
