import { mkdirSync, watch } from 'node:fs';

import { createLogger } from '../core/logger';
import { globalSkillsDir } from './skill-folders';
import { announceChange } from './skill-registry';

const log = createLogger('skills');

/** Changes within this time are told as one. In milliseconds. */
const GATHERED = 300;

/** Tells of changes that other programs make to the skills for all. Returns what ends the watch. */
export function watchGlobalSkills(): () => void {
  try {
    const folder = globalSkillsDir();
    mkdirSync(folder, { recursive: true });
    let pending: NodeJS.Timeout | undefined;
    const watcher = watch(folder, { recursive: true }, () => {
      pending ??= setTimeout(() => {
        pending = undefined;
        announceChange();
      }, GATHERED);
    });
    watcher.on('error', (error) => log.warn('Skills watcher stopped', { error }));
    return () => {
      clearTimeout(pending);
      watcher.close();
    };
  } catch (error) {
    log.warn('Skills watcher unavailable', { error });
    return () => {};
  }
}
