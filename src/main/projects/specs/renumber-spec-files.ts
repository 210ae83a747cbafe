import { existsSync } from 'node:fs';
import { readdir, rename } from 'node:fs/promises';
import { join, posix } from 'node:path';

import type { Project, ProjectSpec } from '#shared/records/project';

import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { resolveInWorkspace } from '../../security/path-guard';
import { SPECS_DIR } from '../texts/spec-files';

interface Move {
  readonly id: string;
  readonly from: string;
  readonly to: string;
}

/**
 * Gives the files of specs the numbers of their new order. Names may be exchanged, so each file first
 * gets a name between, which says whose it is. `store` then writes the new order, with the new names.
 */
export async function renumberSpecFiles(
  project: Project,
  ordered: readonly ProjectSpec[],
  store: (fileNames: ReadonlyMap<string, string>) => void,
): Promise<void> {
  const moves = ordered
    .map(({ id, fileName }, place) => ({
      id,
      from: fileName,
      to: numberedName(fileName, place + 1, ordered.length),
    }))
    .filter(({ from, to }) => from !== to);
  const pathOf = (fileName: string) => resolveInWorkspace(project.workspaceRoot, fileName);
  const between = ({ id, from }: Move) => pathOf(`${from}.${id}${MARK}`);
  try {
    for (const move of moves) {
      if (existsSync(pathOf(move.from))) await rename(pathOf(move.from), between(move));
    }
    const taken = moves.find(({ to }) => existsSync(pathOf(to)));
    if (taken) throw new Error(`"${taken.to}" is in the way of the new order. Move it elsewhere.`);
    store(new Map(moves.map(({ id, to }) => [id, to])));
  } finally {
    // Each goes where its record says: to its new name, or back when the order was not stored.
    await finishRenumbering(project.workspaceRoot);
  }
}

/** The file's name with the number of its place, as wide as the number of all specs. */
export function numberedName(fileName: string, place: number, count: number): string {
  const width = Math.max(2, String(count).length);
  const stem = posix.basename(fileName).replace(/\.md$/i, '');
  const name = stem.replace(/^\d{1,4}(?:[-_. ]+|$)/, '') || 'spec';
  return `${posix.dirname(fileName)}/${String(place).padStart(width, '0')}-${name}.md`;
}

const MARK = '.reorder';
const BETWEEN = /^(.+)\.(PJ\d{12})\.reorder$/;

/**
 * Names the files whose renumbering did not end, which can be of an earlier process. Fails when one
 * keeps its name between: nobody may take it for removed.
 */
export async function finishRenumbering(workspaceRoot: string): Promise<void> {
  const folder = join(workspaceRoot, SPECS_DIR);
  const names = await readdir(folder).catch((): string[] => []);
  const failures: unknown[] = [];
  for (const name of names) {
    const [, original = '', id = ''] = BETWEEN.exec(name) ?? [];
    if (!original) continue;
    const wanted = posix.basename(projectSpecRepo.get(id)?.fileName ?? original);
    // Somebody may have made a file of that name meanwhile: both stay.
    const free = existsSync(join(folder, wanted)) ? `${wanted.slice(0, -3)}-${id}.md` : wanted;
    await rename(join(folder, name), join(folder, free)).catch((error) => failures.push(error));
  }
  if (failures.length > 0) throw failures[0];
}
