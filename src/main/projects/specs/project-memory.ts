import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { joinParts, type MemoryPart, memoryParts } from '../texts/memory-parts';
import { changeProject } from './change-project';

/** What a project keeps of its builds, in characters. */
const MAX_MEMORY = 20_000;
const MAX_FILES = 40;

/** Remembers what the build of a spec did, for the specs after it. */
export function appendSpecMemory(
  projectId: string,
  specTitle: string,
  assuranceSummary: string,
  changedFiles: readonly string[],
): void {
  const summary = assuranceSummary.trim();
  const project = projectRepo.get(projectId);
  if (!summary || !project) return;
  const files = [...new Set(changedFiles)].sort();
  const entry = [`## ${specTitle}`, summary];
  if (files.length > 0) {
    const more = files.length > MAX_FILES ? ', …' : '';
    entry.push(`Files: ${files.slice(0, MAX_FILES).join(', ')}${more}`);
  }
  const memory = [project.memory?.trim(), entry.join('\n')].filter(Boolean).join('\n\n');
  const titles = projectSpecRepo.listByProject(projectId).map(({ title }) => title);
  storeMemory(projectId, withinLimit(memoryParts(memory, [...titles, specTitle])));
}

/** Forgets the oldest builds until the rest fits. The last one stays, and so does what people wrote. */
function withinLimit(parts: readonly MemoryPart[]): string {
  let length = parts.reduce((sum, { text }) => sum + text.length, 0);
  const kept = parts.filter((part) => {
    if (length <= MAX_MEMORY || part.builtSpec === undefined || part === parts.at(-1)) return true;
    length -= part.text.length;
    return false;
  });
  return joinParts(kept);
}

/** Forgets the builds of specs that have changed, by their titles. */
export function removeSpecMemoryEntries(projectId: string, titles: readonly string[]): void {
  const memory = projectRepo.get(projectId)?.memory;
  if (!memory || titles.length === 0) return;
  const kept = memoryParts(memory, titles).filter(({ builtSpec }) => builtSpec === undefined);
  const rest = joinParts(kept);
  if (rest !== memory) storeMemory(projectId, rest || null);
}

const storeMemory = (projectId: string, memory: string | null): void =>
  changeProject(projectId, () => projectRepo.updateMemory(projectId, memory));
