import { mkdir, readFile, rm } from 'node:fs/promises';
import { dirname } from 'node:path';

import { hasCode, replaceFile } from '#node/files/replace-file';
import { isSpecFile } from '#shared/sync/collections';
import type { ArrivingFile } from '#shared/worker-calls/sync';

import { createLogger } from '../core/logger';
import { projectRepo } from '../database/repos/project-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import { specPath } from '../projects/specs/project-texts';
import { inProjectTurn } from '../projects/specs/project-turns';
import { syncMemory } from './sync-memory';

const log = createLogger('auto-sync');

const KEY = 'sync.arrivingFiles.v1';

/**
 * A record without its file is taken for one whose file the user has deleted. So the files are stored
 * together with the records that they belong to, and written before anybody looks at the project.
 */
export const arrivingFiles = {
  /** Call it in the transaction that writes the records. */
  remember(files: readonly ArrivingFile[]): void {
    if (files.length > 0) settingsRepo.set(KEY, JSON.stringify(files));
  },

  /**
   * Writes what is remembered, also from an earlier run. A file that can't be written keeps no other,
   * and is tried again. Whoever calls it has the projects' turns.
   */
  async write(): Promise<void> {
    const left: ArrivingFile[] = [];
    let problem: unknown;
    for (const file of remembered()) {
      try {
        await writeFile(file);
      } catch (error) {
        left.push(file);
        problem ??= error;
      }
    }
    if (left.length === 0) return settingsRepo.remove(KEY);
    arrivingFiles.remember(left);
    throw problem;
  },

  /** The same for whoever has no turn. */
  async finish(): Promise<void> {
    const files = remembered();
    if (files.length > 0) await inProjectTurns(projectsOf(files), arrivingFiles.write);
  },

  /** The path of a file that is not as it was when the snapshot was taken, if there is one. */
  async changedMeanwhile(files: readonly ArrivingFile[]): Promise<ArrivingFile | undefined> {
    for (const file of files) {
      const path = pathOf(file);
      const current = path === null ? file.before : await readText(path);
      const isFree = current === file.before || current === file.text || keepsFile(file);
      if (!isFree) return file;
    }
    return undefined;
  },
};

async function writeFile(file: ArrivingFile): Promise<void> {
  const path = pathOf(file);
  if (path === null) return;
  const current = await readText(path);
  if (current === file.text || (current !== null && keepsFile(file))) return;
  if (current !== file.before) {
    log.warn('A specification changed while another text came for it.', { path });
    syncMemory.forgetCollection('projects');
  } else if (file.text === null) {
    await rm(path);
  } else {
    await mkdir(dirname(path), { recursive: true });
    await replaceFile(path, file.text);
  }
}

const remembered = (): ArrivingFile[] => JSON.parse(settingsRepo.get(KEY) ?? '[]');

export const projectsOf = (files: readonly ArrivingFile[]): string[] => [
  ...new Set(files.map(({ projectId }) => projectId)),
];

/** Its text is here, and could not travel. */
const keepsFile = ({ isKnown, before }: ArrivingFile): boolean => isKnown && before === null;

function pathOf({ projectId, fileName }: ArrivingFile): string | null {
  const project = projectRepo.get(projectId);
  if (!project || !isSpecFile(fileName)) return null;
  try {
    return specPath(project, fileName);
  } catch (error) {
    log.warn('Could not restore a specification.', { projectId, fileName, error });
    return null;
  }
}

const readText = (path: string): Promise<string | null> =>
  readFile(path, 'utf8').catch((error: unknown) => {
    if (hasCode(error, ['ENOENT', 'ENOTDIR'])) return null;
    throw error;
  });

/** Has the turns of several projects at once. */
export const inProjectTurns = <Result>(
  [first, ...others]: readonly string[],
  work: () => Promise<Result>,
): Promise<Result> =>
  first === undefined ? work() : inProjectTurn(first, () => inProjectTurns(others, work));
