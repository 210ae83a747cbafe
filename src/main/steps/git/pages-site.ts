import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, realpath, rm, stat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';

import { isRecord, parseJson } from '#shared/workflow/json-value';

import { isStaticallyWithin, resolveInWorkspace } from '../../security/path-guard';
import { dependencyRestoreCommand } from '../../toolchains/dependency-restore';
import { GITHUB_HOST } from './pull-request-host';
import { repoRelative } from './workflow-git';

/** Which files make a site, and where it will be seen. */

const PAGES_DOMAIN = 'github.io';
const MAX_MANIFEST_BYTES = 1_000_000;

/** The command that builds the project's site, or "" when it has none. */
export async function packageBuildCommand(repoDir: string): Promise<string> {
  const path = join(repoDir, 'package.json');
  const size = await stat(path).then(
    (file) => file.size,
    () => Infinity,
  );
  const manifest = size <= MAX_MANIFEST_BYTES ? parseJson(await readFile(path, 'utf8')) : undefined;
  const entries = (field: string) => Object(isRecord(manifest) && manifest[field]);
  if (!entries('scripts').build) return '';
  const needed = { ...entries('dependencies'), ...entries('devDependencies') };
  // A fresh clone has none of them.
  const install = Object.keys(needed).length > 0 && dependencyRestoreCommand(repoDir);
  return install ? `${install} && npm run build` : 'npm run build';
}

const isSite = (folder: string): boolean => existsSync(join(folder, 'index.html'));

/** The folder inside a project that holds its built site. */
export async function tryDetectPublishDir(folder: string): Promise<string | undefined> {
  const inDist = await builtSite(join(folder, 'dist'));
  return inDist ?? ['build', 'out', 'public'].map((name) => join(folder, name)).find(isSite);
}

/** The site in a folder where builds put one folder for each application. */
async function builtSite(dist: string): Promise<string | undefined> {
  const entries = await readdir(dist, { withFileTypes: true }).catch(() => []);
  const apps = entries.filter((entry) => entry.isDirectory()).map(({ name }) => join(dist, name));
  return [...apps.flatMap((app) => [join(app, 'browser'), app]), dist].find(isSite);
}

/** The folder to publish: the one that the step names, or the site that is found inside it. */
export async function resolvePublishDir(
  repoDir: string,
  workspaceDir: string,
  publishInput: string,
): Promise<string> {
  if (!publishInput) {
    const detected = await tryDetectPublishDir(repoDir);
    if (detected) return detected;
    throw new Error(
      'GitHub Pages could not auto-detect a publish directory. Set publishDir to a folder containing index.html, for example "dist/app/browser", "dist", "build", "out", or "public".',
    );
  }
  const isRepository = basename(repoDir).toLowerCase() === publishInput.toLowerCase();
  const candidates = uniquePaths([
    ...tryResolveInWorkspace(repoDir, publishInput),
    ...tryResolveInWorkspace(workspaceDir, publishInput),
    ...(isRepository ? [repoDir] : []),
  ]);
  let exists = false;
  for (const candidate of candidates) {
    if (!(await isFolder(candidate))) continue;
    exists = true;
    const detect = basename(candidate) === 'dist' ? builtSite : tryDetectPublishDir;
    const site = isSite(candidate) ? candidate : await detect(candidate);
    if (site) return site;
  }
  if (exists) {
    throw new Error(
      `GitHub Pages publishDir "${publishInput}" exists, but no static output with index.html was found inside it. Set publishDir to the built output folder, or leave it empty for auto-detect.`,
    );
  }
  const checked = candidates.map((path) => repoRelative(workspaceDir, path)).join(', ');
  throw new Error(
    `GitHub Pages publishDir does not exist or is not a directory: ${publishInput}${checked && ` (checked: ${checked})`}`,
  );
}

function uniquePaths(paths: readonly string[]): string[] {
  const keyOf = (path: string) =>
    process.platform === 'win32' ? resolve(path).toLowerCase() : resolve(path);
  return [...new Map(paths.toReversed().map((path) => [keyOf(path), path])).values()].toReversed();
}

/** None for a path that leads out of the folder. */
function tryResolveInWorkspace(root: string, path: string): string[] {
  try {
    return [resolveInWorkspace(root, path)];
  } catch {
    return [];
  }
}

const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (entry) => entry.isDirectory(),
    () => false,
  );

/**
 * Copies a site without its git folders. A linked file is copied if it lies inside the site; linked
 * folders are left out.
 */
export async function copyDir(
  source: string,
  target: string,
  signal: AbortSignal,
  site?: string,
): Promise<void> {
  const root = site ?? (await realpath(source));
  await mkdir(target, { recursive: true });
  for (const entry of await readdir(source, { withFileTypes: true })) {
    signal.throwIfAborted();
    const from = join(source, entry.name);
    const to = join(target, entry.name);
    if (entry.name === '.git') continue;
    if (entry.isDirectory()) await copyDir(from, to, signal, root);
    else if (entry.isFile()) await copyFile(from, to);
    else if (entry.isSymbolicLink()) {
      const real = await realpath(from).catch(() => undefined);
      if (real && isStaticallyWithin(root, real) && (await stat(real)).isFile()) {
        await copyFile(real, to);
      }
    }
  }
}

/** What stays: the repository, and the domain that the site has. */
const KEPT = ['.git', 'CNAME'];

export async function emptyDeploymentDir(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    if (!KEPT.includes(name)) await rm(join(folder, name), { recursive: true, force: true });
  }
}

/** A domain as it is written into the site. */
export const plainDomain = (customDomain: string): string =>
  customDomain.replace(/^https?:\/\//i, '').replace(/\/+$/, '');

/** Where the site will be seen; null when only its host knows. */
export function githubPagesUrl(remoteUrl: string, customDomain: string): string | null {
  if (customDomain) return `https://${plainDomain(customDomain)}/`;
  const { owner, repo } = parseGithubPagesRef(remoteUrl) ?? {};
  if (!owner || !repo) return null;
  const isOwnersSite = repo.toLowerCase() === `${owner}.${PAGES_DOMAIN}`.toLowerCase();
  return `https://${owner}.${PAGES_DOMAIN}/${isOwnersSite ? '' : `${repo}/`}`;
}

function parseGithubPagesRef(url: string): { owner: string; repo: string } | undefined {
  const host = RegExp.escape(GITHUB_HOST);
  const [, path = ''] =
    new RegExp(`^(?:git@${host}:|https?://(?:[^/]*@)?${host}/)(.+)$`, 'i').exec(url) ?? [];
  const segments = path
    .replace(/\.git$/, '')
    .split('/')
    .filter(Boolean);
  const [owner] = segments;
  const repo = segments.at(-1);
  return owner && repo && segments.length > 1 ? { owner, repo } : undefined;
}
