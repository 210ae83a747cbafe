/*
 * Checks the user-described protocol from end to end: filling a template, the sentences for a
 * faulty one, walking a path, and reading an answer with its token counts. The sample values are
 * chosen to break careless text replacement and careless property access.
 */
import { expect, it } from 'vitest';

import {
  buildCustomRequestBody,
  DEFAULT_CUSTOM_REQUEST_TEMPLATE,
  readByPath,
  readCustomResponse,
  validateCustomProtocol,
} from './custom-protocol';

/**
 * The quote would end the JSON string early if the name were inserted unescaped.
 */
const model = 'm"1';
/**
 * "{{name}}" must not be taken for a placeholder, as it comes from a message and not from the
 * template; "$&" must not act as a replacement pattern.
 */
const messages = [
  { role: 'system', content: 'Be "brief" with {{name}} and $&.' },
  { role: 'user', content: 'Hello' },
];
/**
 * Follows the order of CUSTOM_PROTOCOL_PLACEHOLDERS, so a change there has to be made here too.
 */
const available = 'Available: {{model}}, {{messages}}, {{prompt}}, {{system}}.';

it.each([
  [DEFAULT_CUSTOM_REQUEST_TEMPLATE, { model, messages }],
  ['{"q": "{{ prompt }}"}', { q: `system: ${messages[0]?.content}\nuser: Hello` }],
  ['["{{system}}"]', [messages[0]?.content]],
])('fills in %s', (template, body) => {
  expect(buildCustomRequestBody(template, { model, messages })).toEqual(body);
});

it.each([
  ['', 'Add a request body template.'],
  ['{"a": "{{temperature}}"}', `Unknown placeholder "{{temperature}}" in the request template. `],
  [
    '{"a": "use {{model}}"}',
    'The placeholder {{model}} must be a whole value with quotes around it: "{{model}}".',
  ],
  ['{"a": {{ messages }}}', 'The placeholder {{messages}} must be a whole value with quotes'],
  ['{"a": "{{MODEL}}"}', `Unknown placeholder "{{MODEL}}" in the request template. `],
  ['{"a": "{{model}}",}', 'The request template is not valid JSON once filled in: '],
])('finds the problem of %j', (requestTemplate, problem) => {
  // The blank path adds its own problem in each row, which shows that a faulty template does not
  // stop the second check.
  const [first, second] = validateCustomProtocol({ requestTemplate, responseTextPath: ' ' });
  expect(first).toContain(problem + (problem.startsWith('Unknown') ? available : ''));
  expect(second).toBe('Add the path to the reply text, for example choices.0.message.content.');
});

/**
 * A number as text, a count written as a string and a negative count, to exercise the conversions.
 */
const body = { choices: [{ message: { content: 42, extra: null } }], used: '12', bad: -1 };

// A null that is present is returned as null, while a missing name, an inherited one and an empty
// path give undefined.
it.each([
  ['choices.0.message.content', 42],
  [' choices . 0 ..message.extra', null],
  ['choices.first', undefined],
  ['choices.0.message.content.length', undefined],
  ['constructor', undefined],
  ['', undefined],
])('reads the value at "%s"', (path, value) => {
  expect(readByPath(body, path)).toBe(value);
});

it('reads the answer with the tokens that it counts', () => {
  const read = (responseTextPath: string) =>
    readCustomResponse(body, {
      responseTextPath,
      promptTokensPath: 'used',
      completionTokensPath: 'bad',
    });
  // The count of -1 is dropped; toEqual ignores a property that is undefined, so it needs no
  // mention.
  expect(read('choices.0.message.content')).toEqual({ text: '42', promptTokens: 12 });
  expect(() => read('choices.0.message')).toThrow('points at an object, not the reply text.');
  expect(() => read('answer')).toThrow('No value at "answer" in the provider\'s response.');
});
