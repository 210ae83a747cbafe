// Checks what has changed since the branch left main, or since the commit that is named:
//   npm run check
//   npm run check -- HEAD~3
// `npm test` checks everything.
import { execFileSync } from 'node:child_process';
import { existsSync, globSync, readFileSync } from 'node:fs';
import { dirname, join, normalize, sep } from 'node:path';

import { bin, check, conclude, format, lintAndTypes, root, windowTypes } from './checks.mjs';

/** How many imports may lie between a window's test and what has changed. */
const NEAR = 2;

const git = (...args) => execFileSync('git', args, { cwd: root, encoding: 'utf8' }).trim();
const lines = (text) => text.split('\n').filter(Boolean);

const base = process.argv[2] ?? git('merge-base', 'HEAD', 'main');
const changed = [
  ...lines(git('diff', '--name-only', '--diff-filter=d', base)),
  ...lines(git('ls-files', '--others', '--exclude-standard')),
];
if (changed.length === 0) {
  console.log('Nothing has changed.');
  process.exit();
}

const checks = [format(...changed), ...lintAndTypes];
if (changed.some((file) => /^(src|tests)\/(?!ui\/|flows\/)/.test(file))) {
  checks.push({
    name: 'unit tests',
    args: [bin('vitest/vitest.mjs'), 'run', '--project=!flows', '--passWithNoTests'].concat(
      `--changed=${base}`,
    ),
  });
}
const windowTests = testsNear(changed);
if (windowTests.length > 0) {
  checks.push({
    name: `window tests in ${windowTests.length} files`,
    args: [bin('@angular/cli/bin/ng.js'), 'test', '--watch=false', '--progress=false'].concat(
      windowTests.map((file) => `--include=${file}`),
    ),
  });
}
if (changed.some((file) => /^src\/(ui|shared)\//.test(file))) checks.push(windowTypes);
await Promise.all(checks.map(check));
conclude();

/** The tests of windows that are among the files, or import one of them by few steps. */
function testsNear(files) {
  const sources = globSync('src/{ui,shared}/**/*.ts', { cwd: root }).map((file) =>
    file.replaceAll(sep, '/'),
  );
  const imports = new Map(sources.map((file) => [file, importsOf(file)]));
  let near = new Set(files);
  for (let step = 0; step < NEAR; step++) {
    const importers = sources.filter((file) => imports.get(file).some((each) => near.has(each)));
    near = new Set([...near, ...importers]);
  }
  return [...near].filter((file) => /^src\/ui\/.*\.test\.ts$/.test(file));
}

/** Templates and styles count: they stand in quotes, too. */
function importsOf(file) {
  const text = readFileSync(join(root, file), 'utf8');
  return [...text.matchAll(/'(\.\.?\/[^'\s]+|#shared\/[^'\s]+)'/g)].map(([, name]) => {
    const path = name.startsWith('#')
      ? name.replace('#', 'src/')
      : normalize(join(dirname(file), name)).replaceAll(sep, '/');
    return existsSync(join(root, `${path}.ts`)) ? `${path}.ts` : path;
  });
}
