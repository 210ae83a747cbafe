import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { hasFileMatching } from '#node/toolchains/folder-files';

const isWindows = process.platform === 'win32';

interface Wrapper {
  readonly script: string;
  /** It does nothing without this beside it. */
  readonly needs: string;
}

/** An ecosystem whose modules are compiled, and often built together with those around them. */
export interface CompiledStack {
  readonly id: string;
  /** The files that make a folder a module of it. */
  readonly marker: RegExp;
  /** One of these in a folder above builds the module already. */
  readonly aggregator?: RegExp;
  readonly tool: string;
  /** A script of the project that brings the tool. */
  readonly wrapper?: Wrapper;
  /** What the gates are called, and what the tool is told. */
  readonly compile: readonly [label: string, args: string];
  readonly test: readonly [label: string, args: string];
}

export const COMPILED_STACKS: readonly CompiledStack[] = [
  {
    id: 'java-maven',
    marker: /^pom\.xml$/i,
    aggregator: /^pom\.xml$/,
    tool: 'mvn',
    wrapper: { script: 'mvnw', needs: '.mvn/wrapper' },
    compile: ['Maven compile', '-B -q test-compile'],
    test: ['Maven tests', '-B test'],
  },
  {
    id: 'java-gradle',
    marker: /^(?:build|settings)\.gradle(?:\.kts)?$/i,
    aggregator: /^(?:build|settings)\.gradle(?:\.kts)?$/,
    tool: 'gradle',
    wrapper: { script: 'gradlew', needs: 'gradle/wrapper' },
    compile: ['Gradle compile', '--console=plain -q testClasses'],
    test: ['Gradle tests', '--console=plain test'],
  },
  {
    id: 'dotnet',
    marker: /\.(?:sln|csproj|fsproj)$/i,
    aggregator: /\.sln$/i,
    tool: 'dotnet',
    compile: ['.NET build', 'build --nologo -v q'],
    test: ['.NET tests', 'test --nologo'],
  },
  {
    id: 'go',
    marker: /^go\.mod$/i,
    tool: 'go',
    compile: ['Go build and vet', 'vet ./...'],
    test: ['Go tests', 'test ./...'],
  },
  {
    id: 'rust',
    marker: /^cargo\.toml$/i,
    aggregator: /^Cargo\.toml$/,
    tool: 'cargo',
    compile: ['Rust check', 'check --all-targets --quiet'],
    test: ['Rust tests', 'test'],
  },
];

/** `above` holds the folders around the module, the nearest first, up to that of the project. */
export const isBuiltFromAbove = (
  { aggregator }: CompiledStack,
  above: readonly string[],
): boolean => !!aggregator && above.some((folder) => hasFileMatching(folder, aggregator));

/** The tool as a command in the module's folder: the project's own wrapper, where it has one. */
export function toolFor(
  { tool, wrapper }: CompiledStack,
  folder: string,
  above: readonly string[],
): string {
  if (!wrapper) return tool;
  const script = isWindows
    ? `${wrapper.script}${wrapper.script === 'mvnw' ? '.cmd' : '.bat'}`
    : wrapper.script;
  const level = [folder, ...above].findIndex((each) => isUsable(each, script, wrapper.needs));
  if (level < 0) return tool;
  if (isWindows) return '..\\'.repeat(level) + script;
  return (level === 0 ? './' : '../'.repeat(level)) + script;
}

function isUsable(folder: string, script: string, needs: string): boolean {
  const stats = statSync(join(folder, script), { throwIfNoEntry: false });
  const canRun = isWindows || ((stats?.mode ?? 0) & 0o111) !== 0;
  return !!stats?.isFile() && canRun && existsSync(join(folder, needs));
}
