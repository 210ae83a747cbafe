/*
 * Renders small templates against one fixed set of data and compares the whole output, so each
 * case covers the way from the words in the braces through the helper to the text. The tables hold
 * the plain cases, one test decodes a generated image address, and the last group expects errors
 * instead of output.
 */
import { describe, expect, it } from 'vitest';

import { renderBlock } from '#shared/templates/render';

/**
 * All cases read this one object, so a changed value can break cases far from each other. Some
 * keys double as words in the templates: places is 1, yet "number price places" expects 13, as the
 * word itself is no number and counts as no decimals, while "toJSON places" does read the 1. The
 * name nobody must stay absent, as it stands for a missing value.
 */
const root = {
  name: 'Hello',
  emoji: '😀',
  price: '12.5',
  zero: 0,
  blank: '',
  tags: ['a', null, 'b'],
  empty: [],
  items: [{ id: 1 }, { id: 2 }, { id: 3 }],
  flag: 'TRUE',
  note: 'one\r\ntwo',
  places: 1,
  raw: '{"a":[1]}',
  wide: 12,
  key: 'Jefe',
  sha1: 'sha-1',
  data: 'what do ya want for nothing?',
  html: '<b class="x">it\'s</b>',
  diagrams: { source: 'graph TD', engine: 'mermaid' },
  drawn: { markdown: 'https://x.test/a.png', link: 'https://x.test/b' },
  linked: { markdown: 'see below', link: 'https://x.test/b' },
  excluded: { source: 'graph TD', engine: 'mermaid', included: false },
  fence: '```mermaid\ngraph TD\n```',
  address: 'https://Example.com:443/p?Id=1&id=7',
  part: 'PARAM:Id',
};

/**
 * The data is both the current value and the root, as at the top of a render outside any loop.
 */
const render = (template: string) => renderBlock(template, { value: root, root });

// Several calls share a template, with bars between most results. The emoji has length 2, as
// UTF-16 units are counted. An indentation of 12 comes out as 8 blanks, the most that is allowed.
// For 100 - 99.9 the larger side leaves 12 decimals, and rounding to them gives 0.1.
it.each([
  ['{{ default nobody "n/a" }}|{{ default blank "n/a" }}|{{ default zero "n/a" }}', 'n/a|n/a|0'],
  ['{{ default empty "n/a" }}|{{ default nobody some.other path }}', '|some.other path'],
  ['{{ join tags " | " }}|{{ join tags }}|{{ join name "-" }}', 'a | null | b|a, null, b|Hello'],
  ['{{ length name }}{{ length emoji }}{{ length tags }}{{ length zero }}{{ length }}', '52300'],
  [
    '{{ number price 2 }}|{{ number price }}|{{ number name 2 }}|{{ number blank 2 }}',
    '12.50|12.5|Hello|0.00',
  ],
  ['{{ number price places }}|{{ number nobody 2 }}', '13|'],
  ['{{ add nobody 1 }}|{{ add 2 3 }}|{{ add 0.1 0.2 }}|{{ add 5 }}|{{ divide 1 0 }}', '|5|0.3|5|'],
  ['{{ subtract price "2.5" }}|{{ multiply price 2 }}|{{ divide price 5 }}', '10|25|2.5'],
  ['{{ slice items 0 2 }}|{{ slice name -3 }}|{{ slice name x }}', '[{"id":1},{"id":2}]|llo|Hello'],
  ['{{ replace name "l" "$&" }}|{{ replace name "" x }}', 'He$&$&o|Hello'],
  ['{{ first items }}|{{ last name }}|{{ first empty }}|{{ first zero }}', '[object Object]|o||'],
  ['{{ formatBoolean flag }}{{ formatBoolean eq price 12.5 }}{{ formatBoolean name }}', 'YesYesNo'],
  [
    '{{ escapeNewlines note }}|{{ uppercase name }}|{{ encodeURIComponent data }}',
    'one<br>two|HELLO|what%20do%20ya%20want%20for%20nothing%3F',
  ],
  ['{{ toJSON places }}|{{ toJSON nobody }}', '1|'],
  ['{{ eq price 12.5 }}{{ and }}{{ or }}{{ not name }}{{ gt price 9 }}', 'truetruefalsefalsetrue'],
  ['{{ jsonMinify raw }}|{{ jsonFormat raw 1 }}', '{"a":[1]}|{\n "a": [\n  1\n ]\n}'],
  ['{{ jsonFormat raw wide }}', '{\n        "a": [\n                1\n        ]\n}'],
  ['{{ escapeHtml html }}', '&lt;b class=&quot;x&quot;&gt;it&#39;s&lt;/b&gt;'],
  ['{{ plainText html }}', "it's"],
  // In quotes, an argument is a text, whatever is called like it.
  ['{{ sha256 "abc" }}', 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad'],
  ['{{ uppercase "abc" }}|{{ regexTest price "^[0-9]+$" }}', 'ABC|No match.'],
  ['{{ hmac data key "sha1" }}', 'effcdf6ae5eb2fa2d27416d5f184df9c259a7c79'],
  ['{{ subtract 100 99.9 }}|{{ join items " " }}', '0.1|{"id":1} {"id":2} {"id":3}'],
  ['{{#if neq nobody ""}}Comment{{/if}}{{#if eq blank ""}}None{{/if}}', 'None'],
  ['{{ hmac data key sha1 }}', 'effcdf6ae5eb2fa2d27416d5f184df9c259a7c79'],
  [
    '{{ urlParse address hostname }}|{{ urlParse address part }}',
    'https://example.com/p?Id=1&id=7|7',
  ],
  ['{{ diagramToMarkdown drawn }}', '![Diagram](https://x.test/a.png)'],
  ['{{ diagramToMarkdown linked }}', '![Diagram](https://x.test/b)'],
  ['{{ diagramToMarkdown excluded }}|{{ diagramToMarkdown fence }}', '|```mermaid\ngraph TD\n```'],
])('%s', (template, expected) => {
  expect(render(template)).toBe(expected);
});

it('draws Mermaid source through the image service', () => {
  // The data has no key flow: on a single diagram, that name means the diagram itself. Without a
  // match the encoded part is empty, and the comparison below fails.
  const [, encoded = ''] =
    /^!\[Diagram\]\(https:\/\/[^/]+\/img\/([\w-]+)\)$/.exec(
      render('{{ diagramToMarkdown diagrams.flow }}'),
    ) ?? [];
  // The address uses the URL form of Base64, but atob knows only the plus and the slash. It
  // accepts the text without the equals signs at its end.
  const padded = encoded.replaceAll('-', '+').replaceAll('_', '/');
  expect(atob(padded)).toBe('{"code":"graph TD","mermaid":{"theme":"default"}}');
});

describe('a failing helper fails the whole render', () => {
  it.each([
    ['{{ jsonFormat name }}', 'Unexpected "H". (line 1, column 1)'],
    ['{{ jsonMinify nobody }}', 'Value cannot be represented as JSON.'],
    ['{{ hmac data nobody }}', 'HMAC requires a non-empty secret key.'],
    ['{{ urlParse name }}', 'Invalid URL. Include the protocol'],
  ])('%s', (template, message) => {
    // The text in front shows that no partial output comes back. A string given to toThrow need
    // only be part of the message.
    expect(() => render(`before ${template}`)).toThrow(message);
  });
});
