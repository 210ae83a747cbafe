/*
 * Names the framework of a project by two ordered tables: packages listed in package.json first,
 * then tests on the files in the folder. The first match wins in both, so moving a row can change
 * the answer.
 */
import type { Framework } from '#shared/worker-calls/build';

import { findIn, hasFileMatching, mentions, readFields } from './folder-files';

/** The packages that name a framework, the most telling first. */
const PACKAGES: readonly (readonly [name: string, framework: Framework])[] = [
  ['@angular/core', 'Angular'],
  ['next', 'Next.js'],
  ['@nestjs/core', 'NestJS'],
  ['react', 'React'],
  ['vue', 'Vue'],
  ['express', 'Express'],
];

type Test = (folder: string) => boolean;

const has =
  (...names: string[]): Test =>
  (folder) =>
    findIn(folder, ...names) !== undefined;

/**
 * The text is lower-cased before the search, so the word must be in small letters: "Flask" in the
 * file fits "flask".
 */
const requires =
  (word: string): Test =>
  (folder) =>
    mentions(folder, 'requirements.txt', word);

/** The first that fits counts. */
const TESTS: readonly (readonly [fits: Test, framework: Framework])[] = [
  [has('manage.py'), 'Django'],
  [requires('fastapi'), 'FastAPI'],
  [requires('flask'), 'Flask'],
  [has('requirements.txt', 'pyproject.toml'), 'Python'],
  [has('go.mod'), 'Go'],
  [has('Cargo.toml'), 'Rust'],
  [has('pom.xml'), 'Java (Maven)'],
  [
    has('build.gradle', 'build.gradle.kts', 'settings.gradle', 'settings.gradle.kts'),
    'Java (Gradle)',
  ],
  [(folder) => hasFileMatching(folder, /\.(?:sln|csproj|fsproj|vbproj)$/i), '.NET'],
  [has('composer.json'), 'PHP'],
  [has('Gemfile'), 'Ruby'],
];

/** What a project is built with, by the files at the top of its folder. */
export function detectFramework(folder: string): Framework {
  // A missing or broken package.json gives no names, which leaves the choice to TESTS.
  const packages = ['dependencies', 'devDependencies'].flatMap((field) =>
    readFields(folder, 'package.json', field),
  );
  // The order of PACKAGES decides, not that of package.json.
  const byPackage = PACKAGES.find(([name]) => packages.includes(name));
  return (byPackage ?? TESTS.find(([fits]) => fits(folder)))?.[1] ?? 'Unknown';
}
