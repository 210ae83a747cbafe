/*
 * Checks which secrets a template can't do without, each listed once.
 */
import { expect, test } from 'vitest';

import { secretNamesIn } from './secret-names';

// In the fourth case only C is left, because `default` and the conditions cope with a missing
// secret.
test.each([
  ['{{ secrets.A }} {{secrets.B.c-d}} {{ secrets.A }}', ['A', 'B.c-d']],
  ['Basic {{ base64Encode secrets.LOGIN }}', ['LOGIN']],
  ['{{ hmac body secrets.KEY "sha1" }}', ['KEY']],
  [
    '{{ default secrets.A "none" }}{{#if secrets.B}}{{ trim secrets.C }}{{else if secrets.D}}{{/if}}',
    ['C'],
  ],
  ['{{ uppercase "secrets.A" }} {{ results.secrets.B }} secrets.C', []],
])('finds the secrets that %s needs', (text, names) => {
  expect(secretNamesIn({ value: [text] })).toEqual(names);
});
