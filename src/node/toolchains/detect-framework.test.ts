/*
 * Writes small sets of files into a fresh temporary folder and checks which framework
 * detectFramework names for them.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, it, onTestFinished } from 'vitest';

import { detectFramework } from './detect-framework';

/**
 * The version is filler, but it must not be blank, or the name would not count.
 */
const requiring = (...names: string[]) =>
  JSON.stringify({ devDependencies: Object.fromEntries(names.map((name) => [name, '1'])) });

// Several rows hold two clues to pin down the order: next beats react, express beats
// requirements.txt, and manage.py decides once lodash names no framework.
it.each<[files: Record<string, string>, framework: string]>([
  [{}, 'Unknown'],
  [{ 'package.json': requiring('react', 'next') }, 'Next.js'],
  [{ 'package.json': requiring('express'), 'requirements.txt': '' }, 'Express'],
  [{ 'package.json': requiring('lodash'), 'manage.py': '' }, 'Django'],
  [{ 'package.json': '{', 'pom.xml': '' }, 'Java (Maven)'],
  [{ 'requirements.txt': 'Flask\nFastAPI' }, 'FastAPI'],
  [{ 'pyproject.toml': '' }, 'Python'],
  [{ 'settings.gradle.kts': '' }, 'Java (Gradle)'],
  [{ 'App.CSPROJ': '' }, '.NET'],
  [{ Gemfile: '', 'Cargo.toml': '' }, 'Rust'],
])('a folder with %j is built with %s', (files, framework) => {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-framework-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  expect(detectFramework(folder)).toBe(framework);
});
