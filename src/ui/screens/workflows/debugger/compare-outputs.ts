/*
 * Lines up two JSON records by key, so that a step's expected and actual outputs can be shown row
 * by row with a status each.
 */
import type { JsonRecord } from '#shared/workflow/json-value';

export interface OutputDifference {
  readonly key: string;
  readonly status: 'same' | 'changed' | 'removed' | 'added';
  /** Undefined where the key is missing. */
  readonly expected: unknown;
  readonly actual: unknown;
}

/** Every key of both, in the order of their characters. */
export function compareDebugOutputs(expected: JsonRecord, actual: JsonRecord): OutputDifference[] {
  const keys = new Set([...Object.keys(expected), ...Object.keys(actual)]);
  return [...keys].toSorted().map((key) => {
    // Own keys tell a missing key from one that holds null: { gone: null } against {} is removed,
    // not changed.
    const isExpected = Object.hasOwn(expected, key);
    const isActual = Object.hasOwn(actual, key);
    const [before, after] = [
      isExpected ? expected[key] : undefined,
      isActual ? actual[key] : undefined,
    ];
    // The key order within nested values counts: {"x":1,"y":2} against {"y":2,"x":1} is changed.
    const isSame = JSON.stringify(before) === JSON.stringify(after);
    const status = !isActual ? 'removed' : !isExpected ? 'added' : isSame ? 'same' : 'changed';
    return { key, status, expected: before, actual: after };
  });
}
