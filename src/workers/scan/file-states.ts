import { lstatSync } from 'node:fs';
import { join, normalize } from 'node:path';

import type { ScanCalls } from '#shared/worker-calls/scan';

import { hashOf } from './file-hash';

/** What files hold now. Those that are gone, or lie elsewhere, are missing. */
export function fileStates({
  root,
  paths,
}: ScanCalls['fileStates']['input']): ScanCalls['fileStates']['result'] {
  const states = new Map<string, { readonly hash: string; readonly bytes: number }>();
  for (const path of paths) {
    if (/^(?:\.\.|[a-z]:|[\\/])/i.test(normalize(path))) continue;
    try {
      const file = join(root, path);
      const stats = lstatSync(file);
      if (stats.isFile()) states.set(path, { hash: hashOf(file, stats), bytes: stats.size });
    } catch {
      // It is gone, or not for us to read.
    }
  }
  return states;
}
