import { expect, it } from 'vitest';

import type { ApiParameterStyle } from '#shared/records/api-endpoint';

import { cookiePairs, queryPairs, serializePathParameter } from './written-parameters';

const LIST = [3, 'a/b', { c: 1 }];
const OBJECT = { role: 'admin', none: null, first: 'A B' };

it.each<[style: ApiParameterStyle, explode: boolean, list: string, object: string]>([
  ['simple', false, '3,a%2Fb,%7B%22c%22%3A1%7D', 'role,admin,first,A%20B'],
  ['simple', true, '3,a%2Fb,%7B%22c%22%3A1%7D', 'role=admin,first=A%20B'],
  ['label', true, '.3,a%2Fb,%7B%22c%22%3A1%7D', '.role=admin,first=A%20B'],
  ['matrix', false, ';id=3,a%2Fb,%7B%22c%22%3A1%7D', ';id=role,admin,first,A%20B'],
  ['matrix', true, ';id=3;id=a%2Fb;id=%7B%22c%22%3A1%7D', ';role=admin;first=A%20B'],
])('writes lists and objects into a path (%s, explode %s)', (style, explode, list, object) => {
  const parameter = { name: 'id', style, explode };
  expect(serializePathParameter(parameter, LIST)).toBe(list);
  expect(serializePathParameter(parameter, OBJECT)).toBe(object);
});

it.each<[style: ApiParameterStyle, explode: boolean | undefined, list: string, object: string]>([
  ['form', undefined, 'id=3 id=a/b id={"c":1}', 'role=admin first=A B'],
  ['form', false, 'id=3,a/b,{"c":1}', 'id=role,admin,first,A B'],
  ['pipeDelimited', undefined, 'id=3|a/b|{"c":1}', 'id=role,admin,first,A B'],
  ['deepObject', true, 'id[0]=3 id[1]=a/b id[2]={"c":1}', 'id[role]=admin id[first]=A B'],
])('writes lists and objects into a query (%s, explode %s)', (style, explode, list, object) => {
  const parameter = { name: 'id', style, ...(explode !== undefined && { explode }) };
  const written = (value: unknown) =>
    queryPairs(parameter, value)
      .map((pair) => pair.join('='))
      .join(' ');
  expect(written(LIST)).toBe(list);
  expect(written(OBJECT)).toBe(object);
});

it('writes one cookie for each item', () => {
  expect(cookiePairs({ name: 'id' }, [1, 2])).toEqual([
    ['id', '1'],
    ['id', '2'],
  ]);
});
