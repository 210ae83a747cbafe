/*
 * Renders templates with `inCsv`, which marks the values, and passes the result through
 * `csvCells`, which quotes where needed and removes the marks.
 */
import { expect, it } from 'vitest';

import { csvCells, inCsv } from '#shared/templates/csv-cells';
import { renderBlock } from '#shared/templates/render';

const root = {
  name: 'Desk 30", oak',
  price: '12,450.00',
  five: 5,
  rows: [
    { name: 'Desk 30", oak', price: '12,450.00' },
    { name: 'Lamp', price: 5 },
  ],
  table: 'a,b\n1,2',
  quoted: '"a,b"',
  list: ['x', 'y'],
};

// `price` alone on its line stays `12,450.00`, since it might be a whole table; beside another
// cell it is quoted. `SAR {{ five }}` mixes text and value, so it is left alone.
it.each([
  [
    'Name,Price\n{{#each rows}}{{ this.name }}, {{ this.price }}\n{{/each}}',
    'Name,Price\n"Desk 30"", oak","12,450.00"\nLamp, 5\n',
  ],
  ['"{{ name }}",x', '"Desk 30"", oak",x'],
  ['{{ table }}\r\n{{ price }}', 'a,b\n1,2\r\n12,450.00'],
  ['{{ csvEscape price }},{{ quoted }},{{ join list "," }}', '"12,450.00","a,b",x,y'],
  ['SAR {{ five }},', 'SAR 5,'],
])('keeps each value in its cell of %j', (template, expected) => {
  expect(csvCells(renderBlock(template, { value: root, root }, inCsv()))).toBe(expected);
});
