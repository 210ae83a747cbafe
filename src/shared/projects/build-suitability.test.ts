/*
 * Checks the three steps that rank agents for a build: reading a size from a model name, judging a
 * model by its history or else that size, and sorting agents by measurement and then by judgement.
 */
import { describe, expect, it } from 'vitest';

import {
  assessModelBuildSuitability,
  orderAgentsForBuild,
  parseParameterBillions,
} from './build-suitability';

// The limit of 1000 applies to plain sizes only: 2000 gives null, while 16 times 1000 gives 16000.
it.each([
  ['llama3.1:8b', 8],
  ['mixtral:8x7b', 56],
  ['phi3:3.8b', 3.8],
  ['Qwen2.5-Coder 32 B', 32],
  ['gpt-4o', null],
  ['model-2000b', null],
  ['model-16x1000b', 16000],
  ['', null],
])('reads the size of "%s" as %s', (model, billions) => {
  expect(parseParameterBillions(model)).toBe(billions);
});

describe('assessModelBuildSuitability', () => {
  // The name "m" has no effect, since the judgement takes the model from its own argument.
  const record = (completed: number, modelFailures: number, lastFailureMessage?: string) => ({
    model: 'm',
    completed,
    modelFailures,
    lastFailureMessage,
  });

  // Two failures make a model unreliable only when they outnumber its completed builds, so 2 of
  // each is still proven. One completed build also outweighs a size of 3B.
  it.each([
    ['qwen2.5-coder:32b', undefined, 'untested', ''],
    ['deepseek-r1:1.5b', undefined, 'caution', '1.5B — may stall'],
    ['llama3.2:3b', record(1, 0), 'proven', 'proven here'],
    ['any', record(2, 2), 'proven', '2 built'],
    ['any', record(1, 2), 'unreliable', 'stalls on builds'],
    ['any', record(0, 1), 'caution', 'failed once'],
  ])('judges %s with %j: %s', (model, history, level, badge) => {
    expect(assessModelBuildSuitability({ model, history })).toMatchObject({ level, badge });
  });

  it('leaves out what it does not know', () => {
    const { detail } = assessModelBuildSuitability({ model: 'any', history: record(0, 1) });
    // Without a failure message the "Reason:" part is dropped, so the text begins with the next
    // sentence.
    expect(detail).toMatch(/^One failure can be the spec/);
  });
});

it('puts measured and proven agents first', () => {
  const agents = [
    { model: 'rejected', measured: 'rejected' },
    { model: 'failing', measured: 'verified' },
    { model: 'new', measured: 'verified' },
    { model: 'unknown', measured: 'unmeasured' },
    { model: 'proven', measured: 'verified' },
  ] as const;
  const accessors = {
    measurementOf: (agent: (typeof agents)[number]) => agent.measured,
    modelOf: (agent: (typeof agents)[number]) => agent.model,
  };
  const history = [
    { model: 'failing', completed: 0, modelFailures: 3 },
    { model: 'proven', completed: 1, modelFailures: 0 },
  ];
  const order = (given: typeof history | null) =>
    orderAgentsForBuild(agents, accessors, given).map(({ model }) => model);
  expect(order(history)).toEqual(['proven', 'new', 'failing', 'unknown', 'rejected']);
  // Without a history all records rank equal, and the stable sort keeps the verified agents in
  // their given order.
  expect(order(null)).toEqual(['failing', 'new', 'proven', 'unknown', 'rejected']);
});
