/*
 * Checks which files a model is shown and which of its edits survive. Each call of ask fills a new
 * workspace, answers the requests from a prepared list and gives back the requests sent, the edits
 * kept and the log. The long text has 64,000 characters, more than the 60,000 up to which unnamed
 * files are shown, so it appears only when a file is named, imported or wanted.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { expect, it } from 'vitest';

import type { JsonRecord } from '#shared/workflow/json-value';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { askForEdits } from './ask-for-edits';

const folder = useTemporaryDatabase();

/** Answers what the model was sent, and what became of its answers. */
async function ask(
  files: Readonly<Record<string, string>>,
  about: string,
  answers: readonly JsonRecord[] = [],
) {
  const workspaceDir = mkdtempSync(join(folder, 'workspace-'));
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(workspaceDir, name)), { recursive: true });
    writeFileSync(join(workspaceDir, name), text);
  }
  // This value is hidden from the texts that are shown, which makes a file that holds it one the
  // model has not seen whole.
  const secretsCache = { key: 'p@ss/word' };
  const context = sampleContext({}, { secretsCache }, { workspaceDir });
  const sent: string[] = [];
  const { edits } = await askForEdits(context, {
    prompt: 'The run',
    about,
    // push returns the new length, so the first request takes answers[0]. Requests beyond the list
    // get an empty list of edits.
    ask: async (prompt) => ({ edits: [], ...answers[sent.push(prompt) - 1] }),
  });
  return { sent, edits, lines: context.lines };
}

/** So much that a file is only shown when the request is about it. */
const LONG = '// long\n'.repeat(8000);

it.each([
  [
    'at Object.<anonymous> (file:///w/test/price.test.js:3:1)',
    'test/price.test.js',
    'src/price.js',
  ],
  ['tests/test_price.py:4: AssertionError', 'tests/test_price.py', 'shop/price.py'],
  ['Say it in the README', 'README.md', 'src/price.js'],
  ['Give the shop a discount, see main.c', 'main.c', 'lib/price.h'],
])('shows the file in "%s" with what it imports', async (about, file, imported) => {
  const files = {
    'test/price.test.js': "import { price } from '../src/price.js';",
    'src/price.js': `export const price = 1; ${LONG}`,
    'tests/test_price.py': 'from shop.price import total',
    'shop/price.py': `total = 1\n${LONG}`,
    'main.c': '#include "lib/price.h"',
    'lib/price.h': `int price; ${LONG}`,
    'README.md': "import './src/price.js'",
    '.env': 'KEY=1',
  };
  const { sent } = await ask(files, about);
  expect(sent).toHaveLength(1);
  expect(sent[0]).toContain(`## ${file}\n\`\`\`\n${files[file as keyof typeof files]}`);
  expect(sent[0]).toContain(`## ${imported}\n`);
  // Each long file has at most 8,000 such lines, so fewer than 8,001 means that no second long
  // file came along.
  expect(sent[0]?.match(/^\/\/ long/gm)?.length).toBeLessThan(8001);
  expect(sent[0]).not.toContain('.env');
});

it('replaces no file that the model has not seen whole', async () => {
  const files = {
    'big.js': LONG,
    'data.js': LONG.repeat(10),
    'keys.js': 'connect("p@ss/word")',
    'windows.js': 'a\r\nb\r\n',
  };
  const change = (path: string) => ({ path, action: 'modify', contents: 'a\nc\n' });
  const answer = { edits: ['big.js', 'data.js', 'keys.js', 'windows.js', 'new.js'].map(change) };
  // The first request leaves out big.js, which the model then wants to change, so a second one
  // follows that shows it. data.js has 640,000 characters and never fits under the limit of
  // 120,000.
  const { sent, edits, lines } = await ask(files, 'Tidy up', [answer, answer]);
  expect(sent[0]).not.toContain('## big.js');
  expect(sent[1]).toContain('## big.js');
  expect(sent.join()).not.toContain('p@ss');
  // windows.js gets its CRLF line ends back although the model answered with LF. new.js does not
  // exist yet, so nothing of it can be lost.
  expect(edits.map(({ path, contents }) => [path, String(contents)])).toEqual([
    ['big.js', 'a\nc\n'],
    ['windows.js', 'a\r\nc\r\n'],
    ['new.js', 'a\nc\n'],
  ]);
  expect(lines.filter((line) => line.startsWith('warn'))).toEqual(
    ['data.js', 'keys.js'].map(
      (path) => `warn: Skipped file edit "${path}": the model could not be shown all of this file.`,
    ),
  );
});
