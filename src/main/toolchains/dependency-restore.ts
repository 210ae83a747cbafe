import { findIn } from '#node/toolchains/folder-files';

/** A kind of module, and what shows that its dependencies are there already. */
interface DependencyRestore {
  readonly manifest: string;
  readonly marker: string;
  readonly command: (folder: string) => string;
}

const BY_LOCK_FILE = [
  ['pnpm-lock.yaml', 'pnpm install'],
  ['yarn.lock', 'yarn install'],
  ['bun.lockb', 'bun install'],
  ['bun.lock', 'bun install'],
  ['package-lock.json', 'npm ci'],
] as const;

/** The first whose manifest is in the folder decides. */
const DEPENDENCY_RESTORES: readonly DependencyRestore[] = [
  {
    manifest: 'package.json',
    marker: 'node_modules',
    command: (folder) => BY_LOCK_FILE.find(([file]) => findIn(folder, file))?.[1] ?? 'npm install',
  },
  { manifest: 'go.mod', marker: 'vendor', command: () => 'go mod download' },
  { manifest: 'Cargo.toml', marker: 'target', command: () => 'cargo fetch' },
];

/** The command that brings the dependencies of a module. Undefined when there is nothing to do. */
export function dependencyRestoreCommand(folder: string): string | undefined {
  const rule = DEPENDENCY_RESTORES.find(({ manifest }) => findIn(folder, manifest));
  return rule && !findIn(folder, rule.marker) ? rule.command(folder) : undefined;
}
