/*
 * Checks with fake timers when log entries are sent on, noting only the length of each published
 * batch.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../core/event-bus';
import { logBuffer } from '../core/log-buffer';
import { startLogForwarding, stopLogForwarding } from './log-forwarding';

const entry = { timestamp: '2027-01-01T00:00:00.000Z', level: 'info', message: 'Hello' } as const;
const log = (count: number) => Array.from({ length: count }, () => logBuffer.push(entry));

let batches: number[];
let unsubscribe: () => void;
beforeEach(() => {
  vi.useFakeTimers();
  batches = [];
  unsubscribe = eventBus.on(IPC_EVENTS.logAppended, ({ payload }) => batches.push(payload.length));
  startLogForwarding();
});
afterEach(() => {
  // Stops before the real timers return, so that a pending fake timer is cleared by the clock that
  // made it.
  stopLogForwarding();
  unsubscribe();
  vi.useRealTimers();
});

it('sends entries together, a quarter of a second after the first', () => {
  // One short of a full batch, so only the timer can send it: nothing at 249 ms, all 499 at 250
  // ms.
  log(499);
  vi.advanceTimersByTime(249);
  expect(batches).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(batches).toEqual([499]);
});

it('sends a full batch at once, and nothing after it stopped', () => {
  // The 500th entry sends the batch, and the 501st waits for the timer. Stopping drops it.
  log(501);
  expect(batches).toEqual([500]);
  stopLogForwarding();
  log(1);
  vi.advanceTimersByTime(1000);
  expect(batches).toEqual([500]);
});
