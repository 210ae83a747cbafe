/*
 * Scans the HTML and TypeScript sources under src/ui for key listeners whose quoted expression
 * contains &&, and reports the file and matched text of each; the test passes only while that list
 * is empty.
 */
import { globSync, readFileSync } from 'node:fs';
import { resolve } from 'node:path';

import { expect, test } from 'vitest';

const WINDOWS = resolve(import.meta.dirname, '../../src/ui');

/** `(keydown.enter)="isMine() && open()"`, in a template or among the listeners of a host. */
const CONDITION = /\(key[a-z.]+\)'?(?:=|: ?)(?:"[^"]*&&|'[^']*&&)/g;

test('no key loses what it does to a condition in its listener, whose "false" prevents it', () => {
  const found = globSync('**/*.{html,ts}', { cwd: WINDOWS }).flatMap((file) =>
    [...readFileSync(resolve(WINDOWS, file), 'utf8').matchAll(CONDITION)].map(
      ([listener]) => `${file}: ${listener}`,
    ),
  );
  expect(found).toEqual([]);
});
