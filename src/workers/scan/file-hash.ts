import { hash } from 'node:crypto';
import { readFileSync, type Stats } from 'node:fs';

/** What tells a changed file from the one that was hashed. */
const STAMPS = ['size', 'ino', 'mtimeMs', 'ctimeMs'] as const;

interface KnownHash extends Pick<Stats, (typeof STAMPS)[number]> {
  readonly hash: string;
}

/** What was hashed before and has not changed since: a scan costs little more than what changed. */
const known = new Map<string, KnownHash>();
const MAX_KNOWN = 50_000;
/** A file can change twice within one tick of its clock. */
const CLOCK_TICK_MS = 100;

export const hashOf = (file: string, stats: Stats): string =>
  knownHash(file, stats) ?? readAndHash(file, stats).hash;

export function knownHash(file: string, stats: Stats): string | undefined {
  const before = known.get(file);
  return before && STAMPS.every((stamp) => before[stamp] === stats[stamp])
    ? before.hash
    : undefined;
}

/** The contents of a file with the hash of these very bytes. The stamps are those from before. */
export function readAndHash(
  file: string,
  { size, ino, mtimeMs, ctimeMs }: Stats,
): { bytes: Buffer; hash: string } {
  const isSettled = Date.now() - ctimeMs > CLOCK_TICK_MS;
  const bytes = readFileSync(file);
  const digest = hash('sha256', bytes);
  if (known.size >= MAX_KNOWN) known.clear();
  if (isSettled) known.set(file, { size, ino, mtimeMs, ctimeMs, hash: digest });
  return { bytes, hash: digest };
}
