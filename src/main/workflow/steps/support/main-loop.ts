import { setImmediate as othersHaveRun } from 'node:timers/promises';

const LONGEST_TURN_MS = 20;

/**
 * For work in many small pieces on the main loop, which also serves the windows. Wait for what this
 * returns between two pieces: it lets the others run whenever the work has taken its turn.
 */
export function createBreather(): () => Promise<void> {
  let startedAt = performance.now();
  return async () => {
    if (performance.now() - startedAt < LONGEST_TURN_MS) return;
    await othersHaveRun();
    startedAt = performance.now();
  };
}
