import { readdirSync } from 'node:fs';
import { join } from 'node:path';

import { findIn } from '#node/toolchains/folder-files';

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

const MAX_FOLDERS = 500;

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
