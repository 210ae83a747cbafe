import { hash } from 'node:crypto';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test } from 'vitest';

import { folderManifest } from './folder-manifest';
import { keepBeforeReplacing, keptAmong, readKept, releaseKept } from './kept-contents';
import { outputState } from './output-state';

let root: string;
let store: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'orvane-kept-'));
  store = join(root, '.orvane/store');
});
afterEach(() => rmSync(root, { recursive: true }));

const LIMIT = 4 * 1024 * 1024;
const look = (...paths: string[]): { path: string; fingerprint: string }[] =>
  JSON.parse(folderManifest({ root, kept: { store, paths } }));
const objects = () => readdirSync(store, { recursive: true, withFileTypes: true });
const files = () => objects().filter((entry) => entry.isFile()).length;

test('keeps each content once, under its hash, up to a limit', () => {
  writeFileSync(join(root, 'a'), 'same');
  writeFileSync(join(root, 'b'), 'same');
  writeFileSync(join(root, 'full'), Buffer.alloc(LIMIT));
  writeFileSync(join(root, 'large'), Buffer.alloc(LIMIT + 1));
  writeFileSync(join(root, 'larger'), Buffer.alloc(2 * LIMIT + 1));
  writeFileSync(join(root, 'foreign'), 'of the user');
  symlinkSync('a', join(root, 'link'));
  const entries = look('a', 'b', 'full', 'large', 'larger');
  expect(entries.map(({ path }) => path)).toEqual(['a', 'b', 'foreign', 'full', 'large', 'larger']);
  expect(Object.fromEntries(entries.map(({ path, fingerprint }) => [path, fingerprint]))).toEqual(
    Object.fromEntries(outputState(root)),
  );
  const [a = '', , foreign = '', full = '', large = '', larger = ''] = entries.map(
    ({ fingerprint }) => fingerprint,
  );
  expect(a).toBe(`4:${hash('sha256', 'same')}`);
  expect(files()).toBe(2);
  expect(keptAmong({ store, fingerprints: [a, foreign, full, large, larger, ''] })).toEqual([
    a,
    full,
  ]);
  expect(Buffer.from(readKept({ store, fingerprint: a }) ?? []).toString()).toBe('same');
  expect(readKept({ store, fingerprint: large })).toBeUndefined();
  expect(keepBeforeReplacing({ store, file: join(root, 'large') })).toBe(false);
  expect(keepBeforeReplacing({ store, file: join(root, 'foreign') })).toBe(true);
  expect(keepBeforeReplacing({ store, file: join(root, 'none') })).toBe(true);
  expect(files()).toBe(3);
});

test('does not give out what is damaged', () => {
  writeFileSync(join(root, 'a'), 'text');
  const fingerprint = look('a')[0]?.fingerprint ?? '';
  const [object] = objects().filter((entry) => entry.isFile());
  writeFileSync(join(object?.parentPath ?? '', object?.name ?? ''), 'no gzip');
  expect(readKept({ store, fingerprint })).toBeUndefined();
});

test('releases what nobody names or uses', () => {
  expect(releaseKept({ store, fingerprints: [], unusedSince: Infinity })).toBe(0);
  for (const name of ['a', 'b']) writeFileSync(join(root, name), name);
  const [a = { fingerprint: '' }] = look('a', 'b');
  mkdirSync(join(store, 'profiles'));
  writeFileSync(join(store, 'profiles/a'), 'of another profile');
  const release = (unusedSince: number) =>
    releaseKept({ store, fingerprints: [a.fingerprint], unusedSince });
  expect(release(Date.now() - 60_000)).toBe(0);
  expect(release(Infinity)).toBe(1);
  expect(keptAmong({ store, fingerprints: [a.fingerprint] })).toHaveLength(1);
  expect(releaseKept({ store, fingerprints: [], unusedSince: Infinity })).toBe(1);
  expect(readdirSync(store)).toEqual(['profiles']);
  expect(readFileSync(join(store, 'profiles/a'), 'utf8')).toBe('of another profile');
});
