/*
 * Pins down how a command line is split into words and which variables of this process reach a
 * started program.
 */
import { expect, test, vi } from 'vitest';

import { mcpChildEnv, shellTokenize } from './command-line';

test.each([
  ['npx -y "some server" -v', ['npx', '-y', 'some server', '-v']],
  [`'a b'"c d"`, ['a bc d']],
  [`"it's"  'open to the end`, ["it's", 'open to the end']],
  ['a\tb', ['a\tb']],
  [`"" '' `, ['']],
])('splits %s', (command, words) => {
  expect(shellTokenize(command)).toEqual(words);
});

test('programs get no variables that load code, unless the user wants it', () => {
  // Both are set here, so that their absence or replacement below can only come from
  // `mcpChildEnv`.
  vi.stubEnv('NODE_OPTIONS', '--require ./ours.js');
  vi.stubEnv('LD_PRELOAD', 'ours.so');
  const environment = mcpChildEnv({ LD_PRELOAD: 'theirs.so' });
  expect(environment).toMatchObject({ PATH: process.env['PATH'], LD_PRELOAD: 'theirs.so' });
  expect(environment).not.toHaveProperty('NODE_OPTIONS');
});
