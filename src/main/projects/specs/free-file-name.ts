/*
 * Chooses the title first, made unique among the other documents of that kind, and builds the file
 * name from it. Numbers are then tried until neither a record nor the disk has the name.
 */
import { existsSync } from 'node:fs';
import { posix } from 'node:path';

import { specFileSlug } from '#shared/projects/file-slug';
import type { Project, ProjectSpec } from '#shared/records/project';

import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { nextSpecPrefix, readSpecFiles, specFolder, uniqueSpecTitle } from '../texts/spec-files';
import { specPath } from './project-texts';

/** A title and a file name that no other document of its kind has. `current` gets another title. */
export async function freeFileName(
  project: Project,
  name: string,
  kind: ProjectSpec['kind'],
  current?: ProjectSpec,
): Promise<{ readonly fileName: string; readonly title: string }> {
  // Files without a record matter for a new spec, since their numbers count when the next prefix
  // is chosen.
  const files = kind === 'spec' && !current ? await readSpecFiles(project.workspaceRoot) : null;
  const others = projectSpecRepo
    .listByProject(project.id, kind)
    .filter(({ id }) => id !== current?.id);
  const title = uniqueSpecTitle(
    name,
    others.map((other) => other.title),
  );
  const recorded = others.map(({ fileName }) => fileName);
  const numbered = [...recorded, ...(files ?? []).map(({ fileName }) => fileName)];
  // The group is optional, so `03-login.md` gives `03-` and `login.md` gives an empty string. `??`
  // keeps that empty string, so an unnumbered document stays unnumbered.
  const ownPrefix = current && /^(\d{1,4}[-_. ])?/.exec(posix.basename(current.fileName))?.[0];
  const prefix = kind === 'skill' ? '' : (ownPrefix ?? nextSpecPrefix(numbered));
  const stem = `${specFolder(kind)}/${prefix}${specFileSlug(title, kind)}`;
  const taken = new Set(recorded.map((fileName) => fileName.toLowerCase()));
  // The document's present name counts as free although its file exists; otherwise keeping a title
  // would add `-2`.
  const isFree = (fileName: string) =>
    !taken.has(fileName.toLowerCase()) &&
    (fileName === current?.fileName || !existsSync(specPath(project, fileName)));
  let fileName = `${stem}.md`;
  for (let number = 2; !isFree(fileName); number++) fileName = `${stem}-${number}.md`;
  return { fileName, title };
}
