import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

/** Any of these names makes a folder a project. */
const PROJECT_MARKERS = [
  'package.json',
  'build.gradle.kts',
  'settings.gradle',
  'mix.exs',
  'deno.json',
  'build.sbt',
  'pubspec.yaml',
  'Package.swift',
  'project.clj',
  'docker-compose.yml',
  'compose.yaml',
  'index.html',
  'go.mod',
  'Cargo.toml',
  'pom.xml',
  'build.gradle',
  'composer.json',
  'Gemfile',
  'manage.py',
  'app.py',
  'main.py',
  'requirements.txt',
  'pyproject.toml',
];

const MAX_FILE_BYTES = 500_000;
const MAX_FOLDERS = 500;

/** The first of the names that exists in a folder. */
export const findIn = (folder: string, ...names: string[]): string | undefined =>
  names.find((name) => existsSync(join(folder, name)));

/** The text of a small file; empty when it cannot be read. */
export function readText(folder: string, name: string): string {
  const path = join(folder, name);
  try {
    return statSync(path).size <= MAX_FILE_BYTES ? readFileSync(path, 'utf8') : '';
  } catch {
    return '';
  }
}

/** Whether a file holds a word, which is given in small letters. */
export const mentions = (folder: string, name: string, word: string): boolean =>
  readText(folder, name).toLowerCase().includes(word);

/** The names below one of the fields of a JSON file that have a text. */
export function readFields(folder: string, name: string, field: string): string[] {
  try {
    const value: unknown = Object(JSON.parse(readText(folder, name)))[field];
    return Object.entries(Object(value)).flatMap(([key, text]) =>
      typeof text === 'string' && text.trim() ? key : [],
    );
  } catch {
    return [];
  }
}

/** Where the project lies that a workspace holds: its folder itself, or the one folder in it. */
export function resolveProjectRoot(workspaceDir: string): string {
  const isProject = (folder: string) => findIn(folder, ...PROJECT_MARKERS) !== undefined;
  const clone = join(workspaceDir, 'repo');
  if (isProject(workspaceDir)) return workspaceDir;
  if (isProject(clone)) return clone;
  const projects = foldersIn(workspaceDir).filter(isProject);
  return (projects.length === 1 && projects[0]) || workspaceDir;
}

function foldersIn(workspaceDir: string): string[] {
  try {
    return readdirSync(workspaceDir, { withFileTypes: true })
      .filter((entry) => entry.isDirectory() && !['node_modules', '.git'].includes(entry.name))
      .slice(0, MAX_FOLDERS)
      .map((entry) => join(workspaceDir, entry.name));
  } catch {
    return [];
  }
}
