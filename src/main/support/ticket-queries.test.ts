/*
 * Drives the broker with a counted read and a clock set by hand, so that each total tells which
 * read an answer came from.
 */
import { expect, test, vi } from 'vitest';

import type { SupportTicketPage } from '#shared/records/support-ticket';

import { SupportTicketQueryBroker } from './ticket-queries';

const page = (totalItems: number): SupportTicketPage => ({
  items: [],
  page: 0,
  size: 10,
  totalItems,
  totalPages: 1,
});

test('equal questions share an answer, until it is old or something has changed', async () => {
  let now = 0;
  let count = 0;
  const read = vi.fn(async () => page(++count));
  const broker = new SupportTicketQueryBroker(read, 5000, () => now);
  const total = async (filters = {}) => (await broker.list(filters)).totalItems;

  // Both questions normalize to the same key, and the second joins the read already under way.
  expect(await Promise.all([total(), total({ status: '', query: ' ', page: -3 })])).toEqual([1, 1]);
  expect(await total({ page: 1 })).toBe(2);
  now = 4999;
  expect(await total()).toBe(1);
  // Kept at 0 for 5000, the answer still counts at 4999 but no longer at 5000.
  now = 5000;
  expect(await total()).toBe(3);

  // An answer that was under way during a change may lack it.
  now = 20_000;
  // Read 4 still reaches its caller, but isn't kept, so the next question starts read 5.
  const before = total();
  broker.invalidate();
  expect([await before, await total(), await total()]).toEqual([4, 5, 5]);

  broker.invalidate();
  read.mockRejectedValueOnce(new Error('Offline'));
  await expect(total()).rejects.toThrow('Offline');
  expect(await total()).toBe(6);
});
