import { readFileSync, realpathSync, statSync } from 'node:fs';
import { relative, sep } from 'node:path';

import type { SkillDetail } from '#shared/skills/skill-summary';

import { SkillError } from './skill-error';
import { fileWithin } from './skill-registry';

const MAX_BUNDLED_READ_BYTES = 200_000;

/** The text of a file that comes with a skill, for an agent. */
export function readBundledFile({ name, dir }: SkillDetail, path: string): string {
  const file = fileWithin(dir, path);
  const notFound = new SkillError(`File not found in skill "${name}": ${path}`);
  const found = statSync(file, { throwIfNoEntry: false });
  if (!found) throw notFound;
  // A link with a harmless name may lead to ".env": what it leads to counts.
  const way = relative(realpathSync(dir), realpathSync(file)).split(sep);
  if (way.some((part) => part.startsWith('.'))) throw notFound;
  if (!found.isFile()) throw new SkillError(`Not a file: ${path}`);
  if (found.size > MAX_BUNDLED_READ_BYTES) {
    throw new SkillError(`${path} is too large to read (${Math.round(found.size / 1024)} KB).`);
  }
  return readFileSync(file, 'utf8');
}
