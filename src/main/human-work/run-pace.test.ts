/*
 * Checks with fake timers that a run's clock counts working time and leaves out sleep and waiting
 * for people.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { RunPace } from './run-pace';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const MINUTE = 60_000;

test('the time in which the computer slept is no work of a run that then waits', async () => {
  const pace = new RunPace();
  const ring = vi.fn();
  pace.clock.after(10 * MINUTE, ring);
  // Moves the date by an hour without running timers, as sleep does.
  vi.setSystemTime(Date.now() + 60 * MINUTE);
  const asking = pace.work(() => pace.ask(() => new Promise((done) => setTimeout(done, MINUTE))));
  await vi.advanceTimersByTimeAsync(MINUTE);
  await asking;
  // Waiting stops the clock after 200 ms, so about nine of the ten minutes are used.
  await vi.advanceTimersByTimeAsync(9 * MINUTE);
  expect(ring).not.toHaveBeenCalled();
});

test('the clock of a run stands still only while everybody in it waits for people', async () => {
  const pace = new RunPace();
  const ring = vi.fn();
  pace.clock.after(10 * MINUTE, ring);

  const answer = Promise.withResolvers<void>();
  const asking = pace.work(() => pace.ask(() => answer.promise));
  const beside = pace.work(() => new Promise((resolve) => setTimeout(resolve, 4 * MINUTE)));
  await vi.advanceTimersByTimeAsync(4 * MINUTE);
  await beside;
  // A whole day of waiting adds only the 200 ms before the rest.
  await vi.advanceTimersByTimeAsync(1440 * MINUTE);
  expect(ring).not.toHaveBeenCalled();

  answer.resolve();
  await asking;
  // Four and five minutes make nine; the next one rings.
  await vi.advanceTimersByTimeAsync(5 * MINUTE);
  expect(ring).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(ring).toHaveBeenCalledTimes(1);
});
