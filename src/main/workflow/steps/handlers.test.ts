/*
 * Looks up a handler for every step type and collects the types that have none.
 */
import { expect, test } from 'vitest';

import { STEP_TYPES } from '#shared/step-types';

import { getStepHandler } from './handlers';

test('every type that the engine does not run itself has its own handler', async () => {
  const unhandled: string[] = [];
  for (const type of STEP_TYPES) {
    // The caught error becomes a value, so one missing handler does not end the loop before the
    // other types are checked.
    const handler = await getStepHandler(type).catch((error: Error) => error);
    if (handler instanceof Error) {
      expect(handler.message).toBe(`No handler registered for step type: ${type}`);
      unhandled.push(type);
    } else {
      expect(handler.type).toBe(type);
    }
  }
  expect(unhandled).toEqual(['CONDITION', 'SWITCH', 'ERROR_HANDLER']);
});
