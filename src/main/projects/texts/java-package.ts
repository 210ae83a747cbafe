/*
 * Finds the base package of an existing Java project by walking its main source folder. A declared
 * package of a main class is preferred; otherwise the folders that the sources share are taken,
 * without layer names at their end. The walk fills one shared list, in the order in which the
 * folders are read.
 */
import { readFile, readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';

const MAX_LEVELS = 12;
/**
 * Checked before entering a folder, so files directly in the current one can exceed it.
 */
const MAX_FILES = 2000;

/** What folders of one layer of an application are called. They are no part of its own package. */
const LAYERS: readonly string[] = `
  controller controllers service services repository repositories
  model models entity entities config dto web api domain
  security exception exceptions util utils
`
  .trim()
  .split(/\s+/);

const MAIN_CLASS = /@SpringBootApplication|\bpublic\s+static\s+void\s+main\b/;

export function trimJavaPackage(name: string): string {
  const segments = name.split('.');
  // Two segments always stay: "com.shop.service.web" becomes "com.shop", but "com.web" is kept.
  while (segments.length > 2 && LAYERS.includes(segments.at(-1) ?? '')) segments.pop();
  return segments.join('.');
}

/** The package of the Java sources in a folder, or null when it has none. */
export async function detectJavaBasePackage(workspaceRoot: string): Promise<string | null> {
  const root = join(workspaceRoot, 'src/main/java');
  const files: string[] = [];
  try {
    await collectSources(root, 0, files);
  } catch {
    // A missing source folder ends here, as does a failure in any folder below.
    return null;
  }
  for (const file of files) {
    const source = await readFile(file, 'utf8').catch(() => '');
    if (!MAIN_CLASS.test(source)) continue;
    const declared = /^\s*package\s+([\w.]+)\s*;/m.exec(source)?.[1];
    if (declared) return declared;
  }
  // Needed even for a single package: "com/acme/shop/web" is shared whole and then trimmed to
  // "com.acme.shop".
  const shared = commonStart(files.map((file) => relative(root, file).split(sep).slice(0, -1)));
  return shared.length > 0 ? trimJavaPackage(shared.join('.')) : null;
}

async function collectSources(folder: string, level: number, files: string[]): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isFile() && entry.name.endsWith('.java')) files.push(path);
    else if (entry.isDirectory() && level < MAX_LEVELS && files.length < MAX_FILES) {
      await collectSources(path, level + 1, files);
    }
  }
}

function commonStart([first = [], ...others]: readonly (readonly string[])[]): readonly string[] {
  // A shorter path yields undefined at this place, which differs from the name and so ends the
  // common part.
  const end = first.findIndex((name, place) => others.some((other) => other[place] !== name));
  return end < 0 ? first : first.slice(0, end);
}
