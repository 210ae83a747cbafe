import { isRecord, type JsonRecord } from '#shared/workflow/json-value';

/**
 * The rounds of a loop all hold the results that the loop began with. In memory they share them; a
 * text would repeat them for every round. So a packed list has what its records have in common only
 * once, and names what still stands beside the list.
 */

/** No text of a workflow begins a name with this character. */
const PACKED = '\u0000rounds';

interface PackedList {
  /** Entries whose values stand beside the list, under the same names. */
  readonly beside: readonly string[];
  readonly common: JsonRecord;
  readonly items: readonly JsonRecord[];
}

/**
 * The value as it is to be written, given the record that it is an entry of. The text may name what
 * stands in `nameable`, which is that record unless its other entries are written elsewhere.
 */
export function packValue(
  value: unknown,
  container: JsonRecord,
  nameable: JsonRecord = container,
): unknown {
  if (!isListOfRecords(value) || !sharesMuch(value, container)) return value;
  const [first = {}, ...others] = value;
  const shared = new Set(
    Object.keys(first).filter((key) =>
      others.every((record) => Object.hasOwn(record, key) && record[key] === first[key]),
    ),
  );
  const beside = [...shared].filter((key) => isEntry(nameable, key, first[key]));
  const packed: PackedList = {
    beside,
    common: packEntries(first, (key) => shared.has(key) && !beside.includes(key)),
    items: value.map((record) => packEntries(record, (key) => !shared.has(key))),
  };
  return { [PACKED]: packed };
}

/** The record with its lists as they were. `known` are entries that were not written with it. */
export function unpackRecord(stored: JsonRecord, known: JsonRecord = {}): JsonRecord {
  const record = { ...known, ...stored };
  const packed = new Set(Object.keys(stored).filter((key) => isPacked(stored[key])));
  const entry = (key: string): unknown => {
    // A list may name another one that comes after it.
    if (packed.delete(key)) record[key] = unpackList(stored[key], entry);
    return record[key];
  };
  for (const key of packed) entry(key);
  return record;
}

function unpackList(value: unknown, entry: (key: string) => unknown): unknown {
  if (!isPacked(value)) return value;
  const { beside, common, items } = value[PACKED];
  const shared = unpackRecord(common, Object.fromEntries(beside.map((key) => [key, entry(key)])));
  return items.map((item) => unpackRecord(item, shared));
}

function packEntries(record: JsonRecord, isWanted: (key: string) => boolean): JsonRecord {
  const wanted = Object.keys(record).filter(isWanted);
  return Object.fromEntries(wanted.map((key) => [key, packValue(record[key], record)]));
}

const isEntry = (record: JsonRecord, key: string, value: unknown): boolean =>
  Object.hasOwn(record, key) && record[key] === value;

const isPacked = (value: unknown): value is { readonly [PACKED]: PackedList } =>
  isRecord(value) && PACKED in value;

const isListOfRecords = (value: unknown): value is JsonRecord[] =>
  Array.isArray(value) && value.every(isRecord);

/** Whether the first records hold the very same large values as each other or as their container. */
function sharesMuch([first = {}, second = {}]: JsonRecord[], container: JsonRecord): boolean {
  return Object.entries(first).some(
    ([key, value]) => isLarge(value) && (container[key] === value || second[key] === value),
  );
}

const isLarge = (value: unknown): boolean =>
  typeof value === 'string' ? value.length > 100 : typeof value === 'object' && value !== null;
