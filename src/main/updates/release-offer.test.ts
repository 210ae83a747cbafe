/*
 * Checks through tables how versions are ordered and what `weighRelease` makes of a manifest: the
 * status, the installer, the notes, or an error. Each row changes a few fields of one valid
 * `release` and weighs it for a Linux machine unless it says otherwise.
 */
import { expect, it } from 'vitest';

import { type Machine, weighRelease } from './release-offer';
import { compareVersions } from './version-order';

const linux: Machine = { platform: 'ubuntu', arch: 'x64', appImage: false };
const release = { latestVersion: '2.0.0', downloadUrl: 'https://orvane.app/all' };

it.each([
  ['1.2', '1.2.0', 0],
  ['1.10', '1.9', 1],
  ['', '0.0.1', -1],
  ['2.0.0-rc.1', '2.0.0', -1],
  ['2.0.0-rc.1', '1.9.9', 1],
  ['2.0.0-rc.2', '2.0.0-rc.10', -1],
  ['2.0.0-rc', '2.0.0-beta.3', 1],
  ['2.0.0+build.7', '2.0.0', 0],
])('orders %s and %s', (one, other, order) => {
  expect(compareVersions(one, other)).toBe(order);
  // `0 - order` and not `-order`: for equal versions the latter is -0, which `toBe` tells apart
  // from 0.
  expect(compareVersions(other, one)).toBe(0 - order);
});

// A forced update leaves a version alone that is already the newest, and only a real `true`
// forces, not the text 'true'.
it.each([
  [{}, '1.0.0', 'available'],
  [{}, '2.0', 'idle'],
  [{ forceUpdate: true }, '2.0.0', 'idle'],
  [{ forceUpdate: true }, '1.0.0', 'blocked'],
  [{ forceUpdate: 'true' }, '1.0.0', 'available'],
  [{ minimumSupportedVersion: '1.3' }, '1.2', 'blocked'],
])('%j leaves version %s %s', (fields, version, status) => {
  const offer = weighRelease({ ...release, ...fields }, version, linux);
  expect(offer?.state.status ?? 'idle').toBe(status);
});

it.each([
  ['<html>', 'invalid update manifest'],
  [{ downloadUrl: 'https://orvane.app/all' }, 'missing the latest version'],
  [{ latestVersion: '2.0.0' }, 'does not include an installer'],
])('refuses %j', (manifest, reason) => {
  expect(() => weighRelease(manifest, '1.0.0', linux)).toThrow(reason);
});

/**
 * Order matters: both .deb files rank alike, so on arm64 the one listed first wins, while x64 has
 * to skip it. The macOS entry has no address and is dropped, which leaves the general download
 * address.
 */
const assets = [
  { url: 'https://x/a.AppImage', platform: 'ubuntu' },
  { url: 'https://x/arm.deb', platform: 'ubuntu', arch: 'arm64' },
  { url: 'https://x/a.deb', platform: 'ubuntu', feedUrl: 'https://x/feed' },
  { url: 'https://x/portable.exe', platform: 'windows' },
  { url: 'https://x/2', fileName: 'Orvane-Setup-2.0.0.exe', platform: 'windows' },
  { platform: 'macos' },
  null,
];

it.each<[Partial<Machine>, string]>([
  [{}, 'https://x/a.deb'],
  [{ arch: 'arm64' }, 'https://x/arm.deb'],
  [{ appImage: true }, 'https://x/a.AppImage'],
  [{ platform: 'windows' }, 'https://x/2'],
  [{ platform: 'macos' }, release.downloadUrl],
])('finds the installer for %j', (machine, downloadUrl) => {
  // A manifest may carry its assets as a list or as JSON text, with the same result.
  for (const list of [assets, JSON.stringify(assets)]) {
    const offer = weighRelease({ ...release, assets: list }, '1.0.0', { ...linux, ...machine });
    expect(offer?.state).toMatchObject({ downloadUrl });
  }
});

// The first row is JSON in a string: its first entry splits into two lines, of which the trailer
// goes, and "* " is empty without its bullet. 200 characters become 139 and an ellipsis, 140 in
// all.
it.each([
  ['["- Faster\\nSigned-off-by: A", "* "]', ['Faster']],
  [{ highlights: ['One', '• Two'] }, ['One', 'Two']],
  ['Plain text', ['Plain text']],
  [['Closes #4'], ['A new Orvane desktop version is available.']],
  [['x'.repeat(200)], [`${'x'.repeat(139)}…`]],
  [
    ['1', '2', '3', '4', '5', '6', '7'],
    ['1', '2', '3', '4', '5', '6'],
  ],
])('presents the notes %j', (releaseNotes, notes) => {
  const offer = weighRelease({ ...release, releaseNotes }, '1.0.0', linux);
  expect(offer?.state).toMatchObject({ notes });
});
