import { join } from 'node:path';

import { readFolder, skippedIn } from './walk';

const MAX_LEVEL = 3;
/** No further folder is begun after so many lines. */
const ENOUGH_LINES = 300;
/** A single folder can hold more names than a model can read. */
const MAX_LINES = 1000;

/** The upper levels of a folder, one entry a line. */
export async function projectTree(root: string): Promise<string> {
  const lines: string[] = [];
  list({ root, isSkipped: await skippedIn(root, MAX_LEVEL + 1) }, '', 0, lines);
  if (lines.length > MAX_LINES) {
    lines.splice(MAX_LINES, Infinity, `… and ${lines.length - MAX_LINES} more`);
  }
  return lines.join('\n') || '(empty project)';
}

interface Project {
  readonly root: string;
  readonly isSkipped: (path: string) => boolean;
}

function list(project: Project, folder: string, level: number, lines: string[]): void {
  if (level > MAX_LEVEL || lines.length > ENOUGH_LINES) return;
  const indent = '  '.repeat(level);
  const entries = readFolder(join(project.root, folder));
  const files = entries.filter((entry) => entry.isFile());
  for (const entry of entries.filter((entry) => !entry.isFile())) {
    const { name } = entry;
    const path = folder ? `${folder}/${name}` : name;
    if (!entry.isDirectory()) lines.push(indent + name);
    else if (project.isSkipped(path)) lines.push(`${indent}${name}/ …`);
    else {
      lines.push(`${indent}${name}/`);
      list(project, path, level + 1, lines);
    }
  }
  lines.push(...files.map(({ name }) => indent + name));
}
