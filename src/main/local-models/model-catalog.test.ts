/*
 * Checks the parts from which the model catalogue is built: the memory rating, the splitting of
 * tags, the merging of known and installed models, and the reading and caching of the published
 * list. Most cases are plain calls with fixed values; the caching case replaces fetch and moves a
 * fake clock, and keeps its state in the temporary database between calls.
 */
import { expect, it, vi } from 'vitest';

import type { KnownModel } from '#shared/records/local-model';

import { useTemporaryDatabase } from '../database/database.fixture';
import { CURATED_OLLAMA_MODELS } from './curated-models';
import { tagToManifestParts } from './custom-tag';
import { mergeModels } from './model-catalog';
import { calculateCompatibility } from './model-fit';
import { fetchRemoteRegistry, isTrustedRegistryUrl, parseRegistryModels } from './published-models';

useTemporaryDatabase();

const GIB = 2 ** 30;
const memory = { systemRamGb: 16, vramGb: null };

// Three quarters of the need, rounded, is the lowest RAM that still counts as close: 10 gives 8
// and 6 gives 5, so both are moderate, while 12 gives 9 and 8 GB is too little. In the row 16, 8,
// 8 the two memories reach the need only together.
it.each([
  [8, 8, null, 'optimal'],
  [10, 8, null, 'moderate'],
  [12, 8, null, 'exceeds_ram'],
  [6, 5, null, 'moderate'],
  [16, 8, 8, 'moderate'],
  [8, 4, 8, 'optimal'],
])('rates a need of %i GB with %i GB and a card of %s GB as %s', (need, ram, vram, rating) => {
  expect(calculateCompatibility(need, ram, vram)).toBe(rating);
});

// A tag without a slash belongs to library, one without a colon means latest, and the last slash
// separates the model from its namespace.
it.each([
  ['gemma2:2b', 'library gemma2 2b'],
  ['phi4', 'library phi4 latest'],
  ['team/model:q4', 'team model q4'],
  ['a/b/c:v', 'a/b c v'],
])('finds %s in the registry at "%s"', (tag, parts) => {
  expect(Object.values(tagToManifestParts(tag)).join(' ')).toBe(parts);
});

it('marks what is installed, and adds what nobody knows', () => {
  const installed = [
    { name: 'phi4:latest', sizeBytes: 1, digest: 'abc' },
    { name: 'mymodel:latest', sizeBytes: 5 * GIB, parameterSize: '7B' },
  ];
  const models = mergeModels(CURATED_OLLAMA_MODELS, installed, memory, 'http://localhost:11434');
  // Only mymodel is added, since phi4:latest is the known phi4 under its canonical name. Its 5 GiB
  // times 1.5 is 7.5, which rounds to the 8 GB expected below.
  expect(models).toHaveLength(CURATED_OLLAMA_MODELS.length + 1);
  expect(models.find(({ tag }) => tag === 'phi4')).toMatchObject({
    isInstalled: true,
    digest: 'abc',
  });
  expect(models.at(-1)).toMatchObject({
    tag: 'mymodel:latest',
    category: 'general',
    minRamGb: 8,
    description: 'Installed model on http://localhost:11434 (7B).',
  });
  const defaults = models.filter(({ isDefault }) => isDefault).map(({ tag }) => tag);
  expect(defaults).toEqual(['gemma2:2b', 'gemma3:4b', 'gemma3:12b', 'gemma3:27b', 'gemma3:1b']);
});

it('reads what it can of a catalogue', () => {
  const rows = [
    { tag: ' tiny:1b ', category: 'chat', size: 3 * GIB },
    { tag: 'no blanks' },
    null,
    ...Array.from({ length: 600 }, (_, index) => ({ tag: `m:${index}` })),
  ];
  const models = parseRegistryModels({ models: rows });
  // The 603 rows are cut to 500 before they are read. The blank inside a tag and the null then
  // cost two more, which leaves 498.
  expect(models).toHaveLength(498);
  // 3 GiB times 1.5 is 4.5, rounded to 5, and chat is no known category, so it becomes general.
  expect(models[0]).toEqual<KnownModel>({
    tag: 'tiny:1b',
    name: 'tiny:1b',
    description: 'Community model available through Ollama.',
    sizeBytes: 3 * GIB,
    parameterSize: 'Custom',
    minRamGb: 5,
    category: 'general',
    isDefault: false,
  });
});

it('asks the cloud once a day, and once an hour while that fails', async () => {
  const asked = vi.spyOn(globalThis, 'fetch');
  // The extra millisecond carries the clock just past the limit.
  const hours = (count: number) => vi.setSystemTime(Date.now() + count * 3_600_000 + 1);
  // Only Date is faked, so real timers keep running for the awaited calls.
  vi.useFakeTimers({ toFake: ['Date'] });
  try {
    // The answer arrives but holds no usable row, which counts as a failure and starts the hour of
    // waiting.
    asked.mockImplementation(async () => Response.json([{ tag: 'not valid' }]));
    expect(await fetchRemoteRegistry()).toBe(CURATED_OLLAMA_MODELS);
    await fetchRemoteRegistry();
    expect(asked).toHaveBeenCalledTimes(1);

    hours(1);
    asked.mockImplementation(async () => Response.json([{ tag: 'new' }]));
    expect(await fetchRemoteRegistry()).toMatchObject([{ tag: 'new' }]);
    // The stored list is 23 hours old here and still fresh, so no third request is made.
    hours(23);
    await fetchRemoteRegistry();
    expect(asked).toHaveBeenCalledTimes(2);

    hours(1);
    asked.mockRejectedValue(new TypeError('fetch failed'));
    // The list is now over a day old and the request fails, yet the old rows are returned. The
    // next call falls within the new hour of waiting.
    expect(await fetchRemoteRegistry()).toMatchObject([{ tag: 'new' }]);
    await fetchRemoteRegistry();
    expect(asked).toHaveBeenCalledTimes(3);
  } finally {
    vi.useRealTimers();
  }
});

it('takes a catalogue from the cloud service or this machine only', () => {
  // The port plays no part, plain http is refused even for localhost, and a foreign host is
  // refused even with https.
  const trusted = ['https://127.0.0.1:1/a', 'http://localhost/a', 'https://example.org/a'];
  expect(trusted.map(isTrustedRegistryUrl)).toEqual([true, false, false]);
});
