import { projectRepo } from '../../database/repos/project-repo';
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
  const earlier = project.memory?.trim();
  const memory = [...(earlier ? [earlier] : []), entry.join('\n')].join('\n\n');
  storeMemory(projectId, boundedMemory(memory, MAX_MEMORY));
}

/** The newest entries that fit. The last one always stays, whatever its length. */
export function boundedMemory(text: string, limit: number): string {
  if (text.length <= limit) return text;
  const entries = entriesOf(text);
  let first = entries.length - 1;
  let length = entries[first]?.length ?? 0;
  while (first > 0 && length + (entries[first - 1]?.length ?? 0) <= limit) {
    first--;
    length += entries[first]?.length ?? 0;
  }
  return entries.slice(first).join('\n\n');
}

/** Forgets the builds of specs that have changed, by their titles. */
export function removeSpecMemoryEntries(projectId: string, titles: readonly string[]): void {
  const memory = projectRepo.get(projectId)?.memory;
  if (!memory || titles.length === 0) return;
  const gone = new Set(titles.map((title) => title.trim()));
  const kept = entriesOf(memory).filter((entry) => {
    const title = /^## (.*)/.exec(entry)?.[1];
    return title === undefined || !gone.has(title.trim());
  });
  const rest = kept.join('\n\n').trim();
  if (rest !== memory) storeMemory(projectId, rest || null);
}

const entriesOf = (memory: string): string[] => memory.split(/\n\s*\n(?=## )/);

const storeMemory = (projectId: string, memory: string | null): void =>
  changeProject(projectId, () => projectRepo.updateMemory(projectId, memory));
