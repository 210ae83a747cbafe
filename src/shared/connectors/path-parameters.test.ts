import { expect, it } from 'vitest';

import { fillPathParameters, pathParametersOf } from '#shared/connectors/path-parameters';

it.each([
  ['/users/{id}/orders/:orderId', ['id', 'orderId']],
  ['/:a/:b?c=:d#e', ['a', 'b']],
  [
    '/:last/{one}/${two}/{{ input.params.three }}/{{input.params.one}}',
    ['three', 'one', 'two', 'last'],
  ],
  ['/{{ results.id }}/a:b', []],
])('reads the variables of %s', (path, names) => {
  expect(pathParametersOf(path)).toEqual(names);
});

it('fills in every variable, and nothing that a value brings', () => {
  const path = '/{a}/:b/${a}/{{ input.params.a }}?at=./..';
  expect(fillPathParameters(path, (name) => `{${name}}:b`)).toBe(
    '/{a}:b/{b}:b/{a}:b/{a}:b?at=./..',
  );
});

it.each([
  ['/users/{id}', '..'],
  ['/users/{id}/keys', '%2E'],
  ['/users/.{id}', '.'],
])('keeps a value in %s from leading elsewhere', (path, value) => {
  expect(() => fillPathParameters(path, () => value)).toThrow('another address');
});
