import type { ProjectSpec } from '#shared/records/project';

import { specDocuments } from '../specs/spec-documents';
import type { GeneratedFile } from '../texts/generated-plan';

/** A document of a project with the text that a model was given of it. */
export interface KnownFile extends GeneratedFile {
  readonly record: ProjectSpec;
}

/** Returned files are known by their titles, however those are spaced. */
export const generatedFileIdentity = (title: string): string =>
  title.trim().replace(/\s+/g, ' ').toLowerCase();

export const byIdentity = <File extends GeneratedFile>(
  files: readonly File[],
): ReadonlyMap<string, File> =>
  new Map(files.map((file) => [generatedFileIdentity(file.title), file]));

/** Blanks at the ends of a text change nothing. */
export const isSameText = (one: string, other: string): boolean => one.trim() === other.trim();

/** The files of a plan of which a model returned only those that it changed. */
export function preserveOmittedGeneratedFiles(
  current: readonly GeneratedFile[],
  generated: readonly GeneratedFile[],
): GeneratedFile[] {
  const returned = byIdentity(generated);
  const known = byIdentity(current);
  return [
    ...current.map((file) => returned.get(generatedFileIdentity(file.title)) ?? file),
    ...generated.filter(({ title }) => !known.has(generatedFileIdentity(title))),
  ];
}

/** What is missing among the files. */
export function leftOutOf(
  files: readonly GeneratedFile[],
  current: readonly KnownFile[],
): KnownFile[] {
  const returned = byIdentity(files);
  return current.filter(({ title }) => !returned.has(generatedFileIdentity(title)));
}

export const isBuilt = ({ record }: KnownFile): boolean =>
  record.builtAt !== null || record.status === 'done';

/**
 * Makes the documents of one kind those of the files, in their order. What is left out goes to the
 * trash. Fails at a document whose text is no longer the one that is known.
 */
export async function applyGeneratedProjectFiles(
  projectId: string,
  kind: ProjectSpec['kind'],
  current: readonly KnownFile[],
  files: readonly GeneratedFile[],
): Promise<void> {
  const left = new Map(byIdentity(current));
  const order: string[] = [];
  for (const { title, content } of files) {
    const identity = generatedFileIdentity(title);
    const known = left.get(identity);
    left.delete(identity);
    const id = known?.record.id ?? (await specDocuments.create(projectId, title, kind)).id;
    order.push(id);
    if (known && isSameText(content, known.content)) continue;
    const written = await specDocuments.writeContent(
      id,
      content,
      known ? { replaces: known.content } : {},
    );
    if (!written) throw new EditedMeanwhileError([title]);
    if (known && title !== known.title) await specDocuments.rename(id, title);
  }
  for (const { record } of left.values()) await specDocuments.remove(record.id);
  const documents = await specDocuments.list(projectId, kind);
  const ids = documents.map(({ id }) => id);
  const wanted = order.filter((id) => ids.includes(id));
  const others = ids.filter((id) => !order.includes(id));
  if (ids.join() !== [...wanted, ...others].join()) {
    await specDocuments.reorder(projectId, [...wanted, ...others], { isNewPlan: true });
  }
}

export class EditedMeanwhileError extends Error {
  override readonly name = 'EditedMeanwhileError';

  constructor(titles: readonly string[]) {
    super(
      `${titles.map((title) => `"${title}"`).join(', ')} changed while the AI was working. Your text is kept. Ask for the update again.`,
    );
  }
}
