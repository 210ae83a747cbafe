import { expect, it } from 'vitest';

import { pathParametersOf } from '#shared/connectors/path-parameters';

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
