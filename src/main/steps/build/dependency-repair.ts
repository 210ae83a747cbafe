import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import { findIn } from '#node/toolchains/folder-files';

/** Another way to install dependencies that cannot be resolved as they are declared. */
export interface DependencyInstallStrategy {
  readonly label: string;
  readonly installCommand: string;
  /** Files of the workspace that are removed before. */
  readonly deleteFiles?: readonly string[];
}

const plain = (...commands: string[]): DependencyInstallStrategy[] =>
  commands.map((command) => ({ label: command, installCommand: command }));

/** In the order in which they are recognised: by their lock file, or by what the errors say. */
const OTHER_INSTALLERS: readonly {
  readonly lock?: string;
  readonly named: RegExp;
  readonly strategies: readonly DependencyInstallStrategy[];
}[] = [
  {
    lock: 'pnpm-lock.yaml',
    named: /pnpm/i,
    strategies: plain(
      'pnpm install --no-strict-peer-dependencies',
      'pnpm install --shamefully-hoist',
    ),
  },
  {
    lock: 'yarn.lock',
    named: /yarn/i,
    strategies: plain('yarn install --ignore-engines', 'yarn install --network-timeout 100000'),
  },
  {
    named: /\bpip|python.*requirement|no matching distribution/i,
    strategies: [
      {
        label: 'pip install --upgrade pip + retry',
        installCommand: 'pip install --upgrade pip && pip install -r requirements.txt',
      },
      {
        label: 'pip install --ignore-installed',
        installCommand: 'pip install --ignore-installed -r requirements.txt',
      },
    ],
  },
  {
    named: /composer|php.*require/i,
    strategies: [
      {
        label: 'composer install --ignore-platform-reqs',
        installCommand: 'composer install --no-interaction --no-progress --ignore-platform-reqs',
      },
    ],
  },
  {
    named: /\bgo: |go mod/i,
    strategies: [
      { label: 'go mod tidy + download', installCommand: 'go mod tidy && go mod download' },
    ],
  },
];

/** What is worth a try before a model is asked, by the files of the project and its errors. */
export function getDepInstallStrategies(
  folder: string,
  errors: string,
): readonly DependencyInstallStrategy[] {
  const says = (pattern: RegExp) => pattern.test(errors);
  // Whatever else an error of npm quotes, the project is one of npm.
  const others = says(/npm err|ERESOLVE|peer dep|npm warn/i) ? [] : OTHER_INSTALLERS;
  const other = others.find(({ lock, named }) => (lock && findIn(folder, lock)) || says(named));
  if (other) return other.strategies;
  const clearLock = {
    label: 'clear package-lock.json + npm install',
    installCommand: 'npm install',
    deleteFiles: ['package-lock.json'],
  };
  return [
    ...plain('npm install --legacy-peer-deps'),
    ...(findIn(folder, 'package-lock.json') ? [clearLock] : []),
    ...plain('npm install --force'),
  ];
}

const MANIFESTS = [
  'package.json',
  'requirements.txt',
  'pyproject.toml',
  'Cargo.toml',
  'go.mod',
  'composer.json',
  'Gemfile',
  'pom.xml',
  'build.gradle',
  'build.gradle.kts',
];

/** The file that declares the dependencies, with its name above it; empty when there is none. */
export async function readDependencyManifest(folder: string): Promise<string> {
  for (const name of MANIFESTS) {
    const text = await readFile(join(folder, name), 'utf8').catch(() => undefined);
    if (text !== undefined) return `# ${name}\n${text}`;
  }
  return '';
}
