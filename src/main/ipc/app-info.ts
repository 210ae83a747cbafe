import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import type { AppInfo } from '#shared/channels/app';

import { desktop } from '../../desktop/desktop';
import { isProductionRuntime } from '../network/runtime';

let known: AppInfo | undefined;

/** Which Orvane runs. It stays the same as long as the process lives. */
export function appInfo(): AppInfo {
  known ??= describeBuild(readPackage(desktop().app.folder), isProductionRuntime());
  return known;
}

/** Reads the description that a build leaves in its package; whatever is not a text counts as absent. */
export function describeBuild(packageJson: unknown, isProductionBuild: boolean): AppInfo {
  const field = (holder: unknown, name: string): string | null => {
    const value: unknown = Object(holder)[name];
    return typeof value === 'string' ? value.trim() || null : null;
  };
  const { orvaneBuild }: { orvaneBuild?: unknown } = Object(packageJson);
  const version = field(packageJson, 'version') ?? '0.0.0';
  const runNumber = field(orvaneBuild, 'runNumber');
  const commitSha = field(orvaneBuild, 'commitSha');
  return {
    name: field(packageJson, 'productName') ?? 'Orvane',
    version,
    build: runNumber
      ? `run ${runNumber}`
      : (commitSha?.slice(0, 7) ?? (isProductionBuild ? version : 'local')),
    commitSha,
    buildDate: field(orvaneBuild, 'buildDate'),
    isProductionBuild,
  };
}

function readPackage(folder: string): unknown {
  try {
    return JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  } catch {
    return undefined;
  }
}
