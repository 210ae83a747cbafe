/*
 * Compares the stored records of a project's specs with the files in its folder and lists the
 * changes that would make them agree. Files are first matched to records, then sorted, and then
 * each file is compared with its record at its new place. Nothing is written here: the plan is
 * plain data for the caller to carry out, and the given rows and files stay unchanged.
 */
import type { ProjectSpec } from '#shared/records/project';

import {
  type SpecFile,
  specContentHash,
  specOrderPrefix,
  specTitleFrom,
  unnumberedName,
} from './spec-files';

/** How the records of a project's specs have to change to say what its folder holds. */
export interface SpecSyncPlan {
  readonly create: readonly {
    readonly fileName: string;
    readonly title: string;
    readonly specOrder: number;
  }[];
  readonly remove: readonly ProjectSpec[];
  readonly rename: readonly { readonly id: string; readonly fileName: string }[];
  readonly retitle: readonly { readonly id: string; readonly title: string }[];
  readonly reorder: readonly { readonly id: string; readonly from: number; readonly to: number }[];
  /** Built, and changed since. */
  readonly edited: readonly ProjectSpec[];
  /** Built before anybody kept a hash: what is there now counts as built. */
  readonly baseline: readonly { readonly id: string; readonly hash: string }[];
}

/**
 * Counts on each member of the plan being a list; a member of another kind would break this check.
 */
export const isEmptyPlan = (plan: SpecSyncPlan): boolean =>
  Object.values(plan).every((changes) => changes.length === 0);

export function planSpecSync(
  rows: readonly ProjectSpec[],
  files: readonly SpecFile[],
): SpecSyncPlan {
  // Has to come before the sorting, as a file without a number takes its rank from its record.
  const recordOf = matchRecords(rows, files);
  // A number in the name beats the stored order; a file with neither goes last. Equal ranks are
  // sorted by name.
  const rankOf = (file: SpecFile) =>
    specOrderPrefix(file.fileName) ?? recordOf.get(file)?.specOrder ?? Number.MAX_SAFE_INTEGER;
  const inOrder = files
    .map((file) => ({ file, rank: rankOf(file) }))
    .sort(
      (one, other) => one.rank - other.rank || one.file.fileName.localeCompare(other.file.fileName),
    );

  // Rows are compared by identity, which works because the map holds the very objects of `rows`.
  const found = new Set(recordOf.values());
  const plan = {
    create: [] as SpecSyncPlan['create'][number][],
    remove: rows.filter((row) => !found.has(row)),
    rename: [] as SpecSyncPlan['rename'][number][],
    retitle: [] as SpecSyncPlan['retitle'][number][],
    reorder: [] as SpecSyncPlan['reorder'][number][],
    edited: [] as ProjectSpec[],
    baseline: [] as SpecSyncPlan['baseline'][number][],
  };
  // The order stored is the place in the sorted list, not the number in the name: `01-a.md` and
  // `05-b.md` get 0 and 1.
  for (const [place, { file }] of inOrder.entries()) {
    const title = specTitleFrom(file.content, file.fileName);
    const record = recordOf.get(file);
    if (!record) {
      plan.create.push({ fileName: file.fileName, title, specOrder: place });
      continue;
    }
    const { id, specOrder, status, builtHash } = record;
    if (file.fileName !== record.fileName) plan.rename.push({ id, fileName: file.fileName });
    if (title !== record.title) plan.retitle.push({ id, title });
    if (specOrder !== place) plan.reorder.push({ id, from: specOrder, to: place });
    // Before a spec is done there is no built content that the file could differ from.
    if (status !== 'done') continue;
    const hash = specContentHash(file.content);
    // Without a stored hash nobody can tell whether the file changed, so it is not reported as
    // edited.
    if (!builtHash) plan.baseline.push({ id, hash });
    else if (builtHash !== hash) plan.edited.push(record);
  }
  return plan;
}

/**
 * Null is the key of a record without a hash. Files have a string for each key, so null matches
 * none.
 */
type Key = string | null;

/** By what a file is known again, the surest first. One that was renamed elsewhere keeps its history. */
const KEYS: readonly (readonly [
  ofRow: (row: ProjectSpec) => Key,
  ofFile: (file: SpecFile) => Key,
])[] = [
  [({ fileName }) => fileName, ({ fileName }) => fileName],
  [({ fileName }) => fileName.toLowerCase(), ({ fileName }) => fileName.toLowerCase()],
  [({ fileName }) => unnumberedName(fileName), ({ fileName }) => unnumberedName(fileName)],
  [({ builtHash }) => builtHash, ({ content }) => specContentHash(content)],
];

/** Each record belongs to one file at most, also where two names differ in their letter case only. */
function matchRecords(
  rows: readonly ProjectSpec[],
  files: readonly SpecFile[],
): ReadonlyMap<SpecFile, ProjectSpec> {
  const matches = new Map<SpecFile, ProjectSpec>();
  const free = new Set(rows);
  // A surer key is tried on all files before the next one, so a weak match cannot take a record
  // that another file fits exactly.
  for (const [ofRow, ofFile] of KEYS) {
    if (free.size === 0) break;
    // Built anew from the records still free. Where two share a key the later one is kept, and the
    // earlier stays free for the next keys.
    const byKey = new Map([...free].map((row) => [ofRow(row), row]));
    for (const file of files) {
      if (matches.has(file)) continue;
      const row = byKey.get(ofFile(file));
      // Deleting succeeds once per record, so a second file with the same key goes on without it.
      if (row && free.delete(row)) matches.set(file, row);
    }
  }
  return matches;
}
