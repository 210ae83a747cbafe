/*
 * Checks that a slash call is read only from a well-formed text, and that its arguments then land
 * in the skill's instructions.
 */
import { expect, test } from 'vitest';

import { parseSlashInvocation, substituteSkillArguments } from './slash-invocation';

// The last name has 65 letters, one above the limit.
test.each([
  ['/code-review src/app', { name: 'code-review', args: 'src/app' }],
  [' /a1\nfirst\nsecond ', { name: 'a1', args: 'first\nsecond' }],
  ['/Code-Review', null],
  ['/code-review,', null],
  ['/a--b', null],
  ['please /code-review', null],
  [`/${'a'.repeat(65)}`, null],
])('reads "%s"', (text, invocation) => {
  expect(parseSlashInvocation(text)).toEqual(invocation);
});

// "$3" becomes empty as there are just two words, while "$10" stays because a digit follows "$1".
test.each([
  ['Review $1 then $2', '"docs/a b.md" fast', 'Review docs/a b.md then fast'],
  ['All: $ARGUMENTS, $3 $10 $ARGUMENTS_2', '$1 b', 'All: $1 b,  $10 $ARGUMENTS_2'],
  ['Review it\n', 'now', 'Review it\n\nARGUMENTS: now\n'],
  ['Review it\n', '', 'Review it\n'],
])('fills "%s"', (body, args, filled) => {
  expect(substituteSkillArguments(body, args)).toBe(filled);
});
