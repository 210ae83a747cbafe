/*
 * Checks the lookup of step handlers from two sides. A type either loads a handler that carries
 * the same type, or fails with the lookup's own message. Settings that cannot work must end in the
 * error that stops further tries.
 */
import { expect, test } from 'vitest';

import { NonRetryableError } from '#shared/errors';
import { STEP_TYPES } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';
import { sampleStep } from '#shared/workflow/samples';

import { getStepHandler } from './handlers';
import { sampleContext } from '../step-kit/step-context.fixture';

test('every type that the engine does not run itself has its own handler', async () => {
  const unhandled: string[] = [];
  for (const type of STEP_TYPES) {
    // The catch turns a failed lookup into a value. A module that breaks while loading lands here
    // too, and then fails the message check.
    const handler = await getStepHandler(type).catch((error: Error) => error);
    if (handler instanceof Error) {
      expect(handler.message).toBe(`No handler registered for step type: ${type}`);
      unhandled.push(type);
    } else {
      expect(handler.type).toBe(type);
    }
  }
  // Both lists follow the order of STEP_TYPES, so they can be compared position by position.
  expect(unhandled).toEqual(STEP_TYPES.filter((type) => STEPS[type].hasLanes));
});

test.each([
  ['MERGE', { sources: 'results.one' }],
  ['TEMPLATE_RENDER', { templates: [{ format: 'markdown', template: '' }] }],
  ['VARIABLE_SET', { key: '{{ results.nothing }}' }],
  ['AI_TRANSFORM', { prompt: '{{ results.nothing }}' }],
  ['AGENT_ROUTER', { routes: '' }],
  ['SWARM_ORCHESTRATION', { agents: 'Alone: does it all' }],
] as const)('%s is not tried again with settings that cannot work', async (type, inputs) => {
  const handler = await getStepHandler(type);
  const run = handler.execute(sampleStep('s', type, inputs), sampleContext());
  await expect(run).rejects.toThrow(NonRetryableError);
});
