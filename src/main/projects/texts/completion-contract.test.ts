/*
 * Covers what a completion contract reads out of a spec's text: files to write, symbols to define
 * and commands to run, and then the contract's identity. The tables give a text and the exact list
 * expected from it, order included, so they double as a description of what is ignored.
 */
import { describe, expect, it } from 'vitest';

import { deriveSpecCompletionContract } from './completion-contract';
import { extractExpectedPaths } from './expected-paths';
import { extractRequiredSymbols } from './required-symbols';
import { commandSatisfies, extractVerificationCommands } from './verification-commands';

// A section for files, if there is one, shuts out paths named elsewhere. Backslashes become
// slashes, a leading `./` goes, and paths that differ only in case count once, in their first
// spelling. Files that are only read, deleted or forbidden are left out, as are paths outside the
// workspace, spec files and secrets.
it.each([
  ['## Implementation Files\n- `src/app.py`\n## Notes\n`lib/util.py`', ['src/app.py']],
  [
    '## Configuration files\nnone\n## Profile\nWrite `lib\\util.py` and src/a.ts.',
    ['lib/util.py', 'src/a.ts'],
  ],
  [
    'Create `SRC/App.py` `src/app.py` `./Dockerfile` `package.json`',
    ['SRC/App.py', 'Dockerfile', 'package.json'],
  ],
  ['Create `specs/01.json` `README.md` `../secret.py` `C:/x/a.py` app.py', []],
  ['## Files\n- `src/main.cpp`', ['src/main.cpp']],
  ['## Files\n- `docs/guide.md`\n## Goal\nExplain `src/a.ts`', ['docs/guide.md']],
  ['## File format\nSee `docs/format.md`.\n## Goal\nIt adds `src/a.ts`', ['src/a.ts']],
  [
    'Do not change `src/tax.js`. Create `src/discount.js`, never `src/legacy.js`.',
    ['src/discount.js'],
  ],
  ['Read `data/orders.json` and print the total. Delete the unused `src/legacy.js`', []],
  [
    'See `src/add-item.ts`\n\nCreate these files:\n\n- `src/a.ts`\n- `src/b.ts`',
    ['src/a.ts', 'src/b.ts'],
  ],
  ['Write `out/total.json` from `data/orders.json`.', ['out/total.json']],
  ['## Files\n- `.env`\n- `secrets/key.json`\n- `src/a.ts`', ['src/a.ts']],
])('%j is to write %j', (content, paths) => {
  expect(extractExpectedPaths(content).map(({ path }) => path)).toEqual(paths);
});

// Under the heading for required symbols, a word before or after the name gives its kind; a bare
// name is a plain `symbol`. A class that is merely extended is not required.
it.each([
  ['The class `Cart` and class FooBar', ['class Cart']],
  ['class OrderService extends class Order', ['class OrderService']],
  [
    '## Required symbols\n- Service: `CartService` keeps items\n- CartStore\n- `total` function',
    ['service CartService', 'symbol CartStore', 'function total'],
  ],
])('%j needs %j', (content, symbols) => {
  expect(extractRequiredSymbols(content).map(({ kind, name }) => `${kind} ${name}`)).toEqual(
    symbols,
  );
});

describe('verification commands', () => {
  // The prompt sign, closing punctuation and extra spaces are dropped, and repeats differing in
  // case count once. Fences marked as shell or left unmarked are read, a `ts` one is not, and a
  // command that must not be run is skipped.
  it.each([
    ['Run `$ npm run test.` and `npm  RUN test`', ['npm run test']],
    [
      '```bash\n$ mvn -q verify;\nls\n```\npytest comes later\n```\ngo test ./...\n```',
      ['mvn -q verify', 'go test ./...'],
    ],
    ['Do not run `npm test` here, but `npm run lint`.', ['npm run lint']],
    ['```ts\nnpm test\n```\n`npm run typecheck` `make test` `npx tsc`', ['npm run typecheck']],
  ])('%j asks for %j', (content, commands) => {
    expect(extractVerificationCommands(content)).toEqual(commands);
  });

  // Wrapper scripts, flags and the choice of package manager make no difference, but the script
  // that is run does.
  it.each([
    ['./mvnw -B -q test', 'mvn test', true],
    ['pnpm run test -- --watch=false', 'npm test', true],
    ['yarn typecheck', 'npm run typecheck', true],
    ['npm run build', 'npm test', false],
  ])('%s does for %s: %s', (actual, required, does) => {
    expect(commandSatisfies(actual, required)).toBe(does);
  });
});

// Each call stamps its own time on the contract, so equal ids also show that the time stays out of
// the digest.
it('is the same contract for the same text and guidance', () => {
  const derive = (content: string) =>
    deriveSpecCompletionContract({
      spec: { id: 'S', specOrder: 1 },
      content,
      allSpecs: [],
      rules: ['Be kind'],
      skills: [],
    });
  expect(derive('# A').contractId).toBe(derive('# A').contractId);
  expect(derive('# A').contractId).not.toBe(derive('# B').contractId);
});
