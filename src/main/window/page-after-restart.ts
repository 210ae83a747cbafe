import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { replaceFileSync } from '#node/files/replace-file';
import { APP_ORIGIN } from '#shared/page-address';

import { createLogger } from '../core/logger';
import { getAppPaths } from '../core/paths';

const logger = createLogger('window');

/** A file and not a setting: the next start may open other data. */
const file = () => join(getAppPaths().config, 'page-after-restart');

/** Has the next start open the page that a window shows. */
export function keepPage(address: string): void {
  const route = URL.parse(address, APP_ORIGIN)?.hash.slice(1) ?? '';
  // What lies deeper is a record, which the other data does not have.
  const [page] = /^\/[\w-]+(?:\?tab=[\w-]+)?/.exec(route) ?? [];
  if (!page) return;
  try {
    replaceFileSync(file(), page, { mode: 0o600 });
  } catch (error) {
    logger.warn('The next start begins on the first page', { error });
  }
}

/** The page that was kept. It counts for one start. */
export function takeKeptPage(): string | undefined {
  try {
    const page = readFileSync(file(), 'utf8');
    rmSync(file());
    return /^\/[\w-]+(?:\?tab=[\w-]+)?$/.test(page) ? page : undefined;
  } catch {
    return undefined;
  }
}
