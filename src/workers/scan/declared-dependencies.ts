/*
 * Collects the packages that a project's manifests name, without running any build tool. The walk
 * finds files by name, the first matching entry of READERS turns the text of each into raw
 * entries, and declaredDependencies fills the gaps, drops nameless entries and removes duplicates.
 * Readers may therefore return an entry without a name for a line they don't understand. Text that
 * can't be read becomes an empty string, so one bad file doesn't stop the others.
 */
import { lstatSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import type { BuildCapsule } from '#shared/projects/build-capsule';
import { parseJson, recordOf } from '#shared/workflow/json-value';

import { walkFiles } from './walk';

type Dependency = BuildCapsule['sbom'][number];
/** What a manifest says of one package. */
type Entry = readonly [name?: string, version?: string, type?: Dependency['type']];

const MAX_MANIFEST_DEPTH = 4;
const MAX_MANIFEST_BYTES = 5_000_000;
const MAX_ENTRIES = 2000;

const SKIPPED: readonly string[] = [
  'node_modules',
  'dist',
  'build',
  'target',
  'out',
  'venv',
  'vendor',
  'coverage',
];

/** The packages that the manifests of a project name, each version once, by their names. */
export function declaredDependencies(root: string): Dependency[] {
  // Keyed by name and version: a@1 in two manifests is one entry, and the later one's type stands,
  // while a@1 and a@2 both remain.
  const found = new Map<string, Dependency>();
  // Names that start with a dot, such as .venv, are left out here and need no place in SKIPPED.
  const enters = (name: string) => !name.startsWith('.') && !SKIPPED.includes(name);
  for (const { path, name } of walkFiles(root, { maxLevel: MAX_MANIFEST_DEPTH, enters })) {
    const read = READERS.find(([names]) => names.test(name))?.[1];
    if (!read) continue;
    // A missing name turns into an empty one and is dropped below, and a missing version ends as
    // "unspecified".
    for (const [given = '', version = '', type = 'library'] of read(textOf(join(root, path)))) {
      const dependency = { name: given.trim(), version: version.trim() || 'unspecified', type };
      if (!dependency.name || found.size >= MAX_ENTRIES) continue;
      found.set(`${dependency.name}@${dependency.version}`, dependency);
    }
  }
  return [...found.values()].sort((one, other) => one.name.localeCompare(other.name));
}

function textOf(path: string): string {
  try {
    // The size is asked first, so that a huge file is never loaded.
    return lstatSync(path).size > MAX_MANIFEST_BYTES ? '' : readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}

/**
 * The patterns have no g flag, so test() keeps no position from one file name to the next.
 */
const READERS: readonly (readonly [names: RegExp, read: (text: string) => Entry[]])[] = [
  [
    /^package\.json$/,
    (text) => {
      const { dependencies, devDependencies } = recordOf(parseJson(text));
      const entries = (packages: unknown, type: Dependency['type']) =>
        Object.entries(recordOf(packages)).map(([name, version]): Entry => [
          name,
          String(version),
          type,
        ]);
      return [...entries(dependencies, 'library'), ...entries(devDependencies, 'tool')];
    },
  ],
  [
    /^pom\.xml$/,
    (text) =>
      text
        .split(/<dependency\s*>/)
        .slice(1)
        .map((rest): Entry => {
          // Stops at the closing tag, so a version that follows the dependency isn't read as its
          // own.
          const [element = ''] = rest.split('</dependency>', 1);
          const valueOf = (tag: string) =>
            new RegExp(`<${tag}>([^<]*)<`).exec(element)?.[1]?.trim();
          const artifact = valueOf('artifactId');
          const group = valueOf('groupId');
          // Without an artifact there is no name, and the entry is dropped. A version that isn't
          // given here is set elsewhere, as by a parent, and is called managed.
          return [
            group && artifact ? `${group}:${artifact}` : artifact,
            valueOf('version') || 'managed',
          ];
        }),
  ],
  [
    /^build\.gradle(?:\.kts)?$/,
    (text) =>
      [
        ...text.matchAll(
          /\b(?:implementation|api|compileOnly|runtimeOnly|testImplementation)[ \t]*\(?[ \t]*["']([^:"'\s]+:[^:"'\s]+)(?::([^"'\s]*))?["']/g,
        ),
      ].map(([, name, version]) => [name, version || 'managed']),
  ],
  [/^requirements\.txt$/, (text) => text.split('\n').map(readRequirement)],
  [/^pyproject\.toml$/, (text) => quotedIn(text, /\bdependencies\s*=\s*\[/).map(readRequirement)],
  [
    /^go\.mod$/,
    (text) =>
      text.split('\n').map((line) => {
        // Asks for a dot and a slash in the name and a version after it, which passes over the
        // module line and "require (".
        const [, name, version] =
          /^\s*(?:require\s+)?([a-z0-9-]+(?:\.[a-z0-9-]+)+\/\S+)\s+(v\S+)/.exec(line) ?? [];
        return [name, version];
      }),
  ],
  [
    /^Cargo\.toml$/,
    (text) => {
      const lines = text.split(/\r?\n/);
      // A missing heading gives -1 + 1 = 0, which the check for start > 0 below takes as no list.
      const start = lines.indexOf('[dependencies]') + 1;
      const end = lines.findIndex((line, place) => place >= start && line.startsWith('['));
      return (start > 0 ? lines.slice(start, end < 0 ? undefined : end) : []).map((line) => {
        // Takes a = "1" as well as b = { features = ["x"], version = "2" }. A table without a
        // version doesn't match and is left out.
        const [, name, version] =
          /^\s*([\w-]+)\s*=\s*(?:\{.*?\bversion\s*=\s*)?"([^"]*)"/.exec(line) ?? [];
        return [name, version];
      });
    },
  ],
  [
    /\.csproj$/,
    (text) =>
      [...text.matchAll(/<PackageReference\s+Include="([^"]*)"\s+Version="([^"]*)"/g)].map(
        ([, name, version]) => [name, version],
      ),
  ],
];

/** A line such as "flask>=2.0 ; python_version > '3'". */
function readRequirement(line: string): Entry {
  // Options such as "-r other.txt" and comments don't start with a word character, so they yield
  // no name.
  const [, name, version] = /^\s*(\w[\w.[\]-]*)\s*([=<>!~]=?\s*[^;#\s]*)?/.exec(line) ?? [];
  return [name, version?.replace(/\s/g, '') || 'unpinned'];
}

/** The strings of a list. A bracket within one of them, as in "uvicorn[standard]", does not end it. */
function quotedIn(text: string, opening: RegExp): string[] {
  const start = opening.exec(text);
  if (!start) return [];
  const strings: string[] = [];
  const list = text.slice(start.index + start[0].length);
  // Comments are matched whole, so a bracket or quote inside one neither ends the list nor adds a
  // string.
  for (const [part, double, single] of list.matchAll(/"([^"\n]*)"|'([^'\n]*)'|#.*|\]/g)) {
    if (part === ']') break;
    const value = double ?? single;
    if (value !== undefined) strings.push(value);
  }
  return strings;
}
