import { hash } from 'node:crypto';

import type { SyncSnapshot } from '#shared/worker-calls/sync';

/** The same records make the same bytes on every computer. */
export const snapshotBytes = (snapshot: SyncSnapshot): Buffer => Buffer.from(stableText(snapshot));

export const contentHashOf = (bytes: Uint8Array): string => hash('sha256', bytes);

/** JSON without white space, with the keys of each object in order. */
function stableText(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(stableText).join()}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value ?? null);
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([key, member]) => `${JSON.stringify(key)}:${stableText(member)}`);
  return `{${members.join()}}`;
}
