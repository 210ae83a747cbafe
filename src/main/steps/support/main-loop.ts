import { setImmediate as nextTurn } from 'node:timers/promises';

import type { StepContext } from '#shared/workflow/step-context';

import { failIfStopped } from '../../step-kit/run-turn';

const LONGEST_TURN_MS = 20;

/**
 * For work in many small pieces on the main loop, which also serves the windows. Wait for what this
 * returns between two pieces: it lets the others run whenever the work has taken its turn, and fails
 * when the work was stopped meanwhile.
 */
export function createBreather(
  context: Pick<StepContext, 'isCancelled' | 'signal'>,
): () => Promise<void> {
  let startedAt = performance.now();
  return async () => {
    if (performance.now() - startedAt < LONGEST_TURN_MS) return;
    await nextTurn();
    failIfStopped(context);
    startedAt = performance.now();
  };
}
