import { API_METHODS } from '#shared/records/api-endpoint';
import {
  type JsonRecord,
  isRecord,
  parseJson,
  plainText,
  recordOf,
} from '#shared/workflow/json-value';

const toText = (manifest: JsonRecord) => JSON.stringify(manifest, null, 2);

/** What a new connector begins with. Its certification lists what is missing. */
export const STARTER_MANIFEST = toText({
  manifestVersion: 1,
  id: '',
  version: '1.0.0',
  name: '',
  publisher: { name: '' },
  category: '',
  description: '',
  baseUrl: '',
  permissions: { hosts: [], methods: [] },
  auth: { type: 'none' },
  lifecycle: { status: 'active' },
  advisories: [],
  operations: [],
});

/** Nothing while somebody is in the middle of writing it. */
export function parseManifest(text: string): JsonRecord | undefined {
  const manifest = parseJson(text);
  return isRecord(manifest) ? manifest : undefined;
}

/**
 * The text with a change to its values. What nobody knows here stays as it is, except a signature,
 * which no longer holds.
 */
export function changeManifest(text: string, change: (manifest: JsonRecord) => void): string {
  const manifest = parseManifest(text);
  if (!manifest) throw new Error('The manifest JSON has a mistake. Mend it there first.');
  const { signature: _, ...unsigned } = manifest;
  change(unsigned);
  return toText(unsigned);
}

export const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** An entry of a list, as it was when its form was opened. */
export interface OpenedEntry {
  readonly index: number;
  readonly entry: unknown;
}

/** Where it stands after others came and went, or -1 once it is gone. */
export function placeOf({ index, entry }: OpenedEntry, entries: readonly unknown[]): number {
  const content = JSON.stringify(entry);
  const isSame = (other: unknown) => JSON.stringify(other) === content;
  if (isSame(entries[index])) return index;
  const place = entries.findIndex(isSame);
  if (place >= 0) return place;
  // It was changed itself.
  const id = recordOf(entry)['id'];
  return id ? entries.findIndex((other) => recordOf(other)['id'] === id) : -1;
}

/** The value at `index` in place of the one there, or at the end. */
export const withEntry = (
  entries: readonly unknown[],
  index: number | null,
  entry: unknown,
): readonly unknown[] => (index === null ? [...entries, entry] : entries.with(index, entry));

/** Without one entry of a list of the manifest. */
export function withoutEntry(text: string, list: 'advisories' | 'operations', index: number) {
  return changeManifest(text, (manifest) => {
    const entries = listOf(manifest[list]);
    if (!(index in entries)) throw new Error('It is not in the manifest any more.');
    manifest[list] = entries.toSpliced(index, 1);
    if (list === 'operations') syncPermissions(manifest);
  });
}

/** As requests name it. */
export const methodOf = (operation: unknown): string =>
  (plainText(recordOf(operation)['method']) || 'GET').toUpperCase();

/**
 * Declares the methods that the operations use, and the host of the base address. A host that is no
 * longer called stays: its author may have listed it on purpose, and certification points at it.
 */
export function syncPermissions(manifest: JsonRecord): void {
  const permissions = recordOf(manifest['permissions']);
  const used = new Set(listOf(manifest['operations']).map(methodOf));
  const hosts = listOf(permissions['hosts']);
  const host = URL.parse(plainText(manifest['baseUrl']))?.hostname;
  const isListed = hosts.some((each) => plainText(each).toLowerCase() === host);
  manifest['permissions'] = {
    ...permissions,
    hosts: host && !isListed ? [...hosts, host] : hosts,
    methods: API_METHODS.filter((method) => used.has(method)),
  };
}

/** What a text names, in the letters of an id: "Über uns!" becomes "uber-uns". */
export const slugOf = (text: string): string =>
  text
    .normalize('NFKD')
    .replace(/\p{M}+/gu, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
