/*
 * Checks the shape and uniqueness of the ids over the shared state of generate-id, which lasts for
 * the whole run, so the order of the tests matters.
 */
import { expect, it, vi } from 'vitest';

import { generateId } from './generate-id';
import { Id } from './ids';

it('gives every record of a burst its own id', () => {
  const ids = Array.from({ length: 20_000 }, () => Id.auditEvent());
  expect(new Set(ids).size).toBe(ids.length);
  expect(ids.every((id) => /^AE\d{12}$/.test(id))).toBe(true);
});

it('keeps the leading zeros of the clock', () => {
  // The last nine digits of this time are 000123456. It lies ahead of the real clock because
  // generateId never goes back to an earlier millisecond.
  vi.useFakeTimers({ now: 9_000_000_123_456 });
  expect(generateId('TK')).toMatch(/^TK000123456\d{3}$/);
  vi.useRealTimers();
});

it('names the chunks of a document after it', () => {
  expect(Id.knowledgeChunk('KD1', 0)).toBe('KC:KD1:0');
  expect(Id.knowledgeChunk()).toMatch(/^KC\d{12}$/);
});

it('counts worker calls', () => {
  const last = () => Id.workerCall().split('-')[2];
  expect([last(), last()]).toEqual(['1', '2']);
  expect(Id.workerCall()).toMatch(new RegExp(`^WC${process.pid.toString(36)}-[0-9a-z]+-3$`));
});
