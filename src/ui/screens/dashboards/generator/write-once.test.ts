/*
 * Checks that writeOnce reuses a draft after a failed store, writes again for another wish, and
 * does not store after an abort.
 */
import { writeOnce } from './write-once';

/**
 * Never aborted, for the calls in which leaving plays no part.
 */
const { signal } = new AbortController();

it('stores what was written before, unless something else is wanted now', async () => {
  const write = vi.fn(async ({ prompt }: { prompt: string }) => prompt.toUpperCase());
  // The first store fails, and later ones succeed.
  const store = vi.fn(async (text: string) => text).mockRejectedValueOnce(new Error('Disk full.'));
  const make = writeOnce({ write, store });
  await expect(make({ prompt: 'sales' }, signal)).rejects.toThrow(/is written.*Disk full\./);
  expect(await make({ prompt: 'sales' }, signal)).toBe('SALES');
  expect(write).toHaveBeenCalledTimes(1);
  expect(await make({ prompt: 'costs' }, signal)).toBe('COSTS');
});

it('stores nothing for a user who has left', async () => {
  const left = new AbortController();
  const store = vi.fn(async (text: string) => text);
  // Aborts during the writing and still returns a text, so the abort has to be noticed between
  // writing and storing.
  const make = writeOnce({ write: async () => (left.abort(), 'late'), store });
  await expect(make({}, left.signal)).rejects.toThrow();
  expect(store).not.toHaveBeenCalled();
});
