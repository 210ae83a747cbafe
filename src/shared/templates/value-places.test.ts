/*
 * Renders templates with hostile or awkward values and checks that each value stays a single value
 * in its JSON, address, form or command. A place remembers the text written before a value, so
 * each rendering gets a fresh one. Most cases go through `renderBlock`; those that need their own
 * lookup use `fillValues`.
 */
import { expect, it } from 'vitest';

import { renderBlock } from '#shared/templates/render';
import {
  fillValues,
  inAddress,
  inCommand,
  inFormFields,
  inJson,
  jsonTemplate,
  type ValuePlace,
} from '#shared/templates/value-places';

/**
 * Unescaped, `admin` would close its text and add a second `role`, and `other` would end the host
 * early.
 */
const root = {
  admin: 'x","role":"admin',
  list: [1, { a: '"' }],
  price: '12.50',
  zip: '01234',
  up: '../../admin',
  base: 'https://shop.test/v1',
  host: 'shop.test:8080',
  other: 'evil.test/?',
  query: 'a&b=c#d',
};

const render = (template: string, place: ValuePlace) =>
  renderBlock(template, { value: root, root }, place);

it.each([
  ['{"name": "{{ admin }}", "role": "user"}', { name: root.admin, role: 'user' }],
  ['{"name": {{ admin }}, "n": {{ price }}}', { name: root.admin, n: 12.5 }],
  [
    '{"a\\"": {{ list }}, "b": {{ none }}, "zip": {{ zip }}}',
    { 'a"': root.list, b: null, zip: '01234' },
  ],
  ['{"a": "{{ list }}"}', { a: '[1,{"a":"\\""}]' }],
  ['{"a": "{{ jsonEscape admin }}", "b": {{ toJSON list }}}', { a: root.admin, b: root.list }],
  [
    '{"a": "{{ default none \\"x\\" }}", "b": "{{#if (eq zip \\"01234\\")}}yes{{/if}}"}',
    { a: 'x', b: 'yes' },
  ],
  ['[{{#each list}}{{ this }}{{#unless @last}},{{/unless}}{{/each}} 5]', undefined],
  ['[{{ join list "," }}]', root.list],
])('keeps values one value in the JSON %s', (template, expected) => {
  // `jsonTemplate` has to come first: it removes the escapes from quotes inside the braces, as in
  // `default none \"x\"`, so that the helper can be read.
  const text = render(jsonTemplate(template), inJson());
  // No expected value means that the template itself lacks a comma, and filling it must not hide
  // that.
  if (expected) expect(JSON.parse(text)).toEqual(expected);
  else expect(() => JSON.parse(text)).toThrow();
});

it.each([
  ['{{ base }}/orders/{{ up }}', 'https://shop.test/v1/orders/..%2F..%2Fadmin'],
  [
    '{{ base }}/orders?q={{ query }}&r={{ urlEncode query }}',
    'https://shop.test/v1/orders?q=a%26b%3Dc%23d&r=a%26b%3Dc%23d',
  ],
  ['https://{{ host }}/a', 'https://shop.test:8080/a'],
  ['https://{{ other }}.shop.test/', 'https://evil.test%2F%3F.shop.test/'],
])('leads nowhere else with a value in the address %s', (template, expected) => {
  // `base` comes first and stays an address, later values are encoded once, and a host keeps the
  // colon before its port.
  expect(render(template, inAddress())).toBe(expected);
});

it('refuses a value that leaves the path, and encodes the fields of a form', () => {
  expect(() => fillValues('https://a.test/{{ x }}/b', inAddress(), () => '..')).toThrow(
    'A value in the path of an address may not be "..".',
  );
  expect(render('q={{ query }}', inFormFields())).toBe('q=a%26b%3Dc%23d');
  // With no text of the template before it, the value may be the whole form and stays unencoded.
  expect(render('{{ query }}', inFormFields())).toBe(root.query);
});

it('names a variable in a command where its value would stand', () => {
  const command = inCommand('x');
  // Four positions: bare, in double quotes, in single quotes, and after an escaped quote, which
  // opens nothing. `none` is empty and uses up no number.
  const template = `a {{ v }} "b {{ v }}" 'c {{ v }}' \\'{{ v }}{{ none }}`;
  const value = '"; touch hacked';
  expect(fillValues(template, command, (name) => (name === 'v' ? value : undefined))).toBe(
    `a "\${ORVANE_x_1}" "b \${ORVANE_x_2}" 'c '"\${ORVANE_x_3}"'' \\'"\${ORVANE_x_4}"`,
  );
  // The variables hold the value unchanged; the command itself contains only their names.
  expect(new Set(Object.values(command.variables))).toEqual(new Set([value]));
});
