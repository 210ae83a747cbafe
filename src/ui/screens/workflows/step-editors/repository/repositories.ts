/*
 * Reads and changes the repository settings within the inputs of a step. The functions that change
 * rows read them through `repositoriesOf`, which also understands a lone `repositoryUrl`, and
 * store a complete list in return, so older inputs take the list form on their first change of a
 * row. Each read builds new row objects, which the writers may alter without touching the stored
 * ones.
 */
import { isRecord, type JsonRecord, plainText } from '#shared/workflow/json-value';
import { oneOf } from '#shared/one-of';

export const SOURCE_MODES = ['trigger', 'configured', 'variable'] as const;
export type SourceMode = (typeof SOURCE_MODES)[number];

export interface RepositoryRow {
  url: string;
  /** Of the folder. */
  name: string;
  branch: string;
  primary: boolean;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/**
 * Without a stored mode, a filled `repositoryUrl` means "configured". An unknown mode becomes
 * "trigger", even if there is a URL.
 */
export function sourceModeOf({ sourceMode, repositoryUrl }: JsonRecord): SourceMode {
  if (sourceMode == null) return repositoryUrl ? 'configured' : 'trigger';
  return oneOf(sourceMode, SOURCE_MODES, 'trigger');
}

/** Older steps name a single repository. */
export function repositoriesOf({ repositories, repositoryUrl }: JsonRecord): RepositoryRow[] {
  // An empty list counts as a list, so once the last row is removed, a `repositoryUrl` that is
  // still there does not bring it back.
  if (Array.isArray(repositories)) {
    return repositories.map((row: unknown) => {
      // An entry that is no record becomes a blank row instead of being dropped, so the indexes on
      // screen match the stored positions.
      const { url, name, branch, primary } = isRecord(row) ? row : {};
      return {
        url: textOf(url),
        name: textOf(name),
        branch: textOf(branch),
        primary: primary === true,
      };
    });
  }
  const url = textOf(repositoryUrl);
  return url ? [{ url, name: '', branch: '', primary: true }] : [];
}

export const repositoriesKeyOf = ({ outputKey }: JsonRecord): string =>
  plainText(outputKey).trim() || 'repositories';

/** The changes of the editor. All of them write into the inputs of a draft. */

export function chooseSourceMode(inputs: JsonRecord, mode: SourceMode): void {
  inputs['sourceMode'] = mode;
  // The other modes leave the rows alone, so they are still there when somebody switches back.
  if (mode === 'configured' && repositoriesOf(inputs).length === 0) addRepository(inputs);
}

export function addRepository(inputs: JsonRecord): void {
  const rows = repositoriesOf(inputs);
  inputs['sourceMode'] = 'configured';
  inputs['repositories'] = [...rows, { url: '', name: '', branch: '', primary: rows.length === 0 }];
}

export function editRepository(
  inputs: JsonRecord,
  index: number,
  change: Partial<RepositoryRow>,
): void {
  inputs['repositories'] = repositoriesOf(inputs).map((row, position) =>
    position === index ? { ...row, ...change } : row,
  );
  // The URL is now in the list: `{ repositoryUrl: 'u' }` has become a first row with the url "u".
  // The old field would only be a second copy that goes stale.
  delete inputs['repositoryUrl'];
}

/**
 * The flag is set anew on every row, so two can't be primary. An index outside the list would
 * leave none.
 */
export function makePrimary(inputs: JsonRecord, index: number): void {
  inputs['repositories'] = repositoriesOf(inputs).map((row, position) => ({
    ...row,
    primary: position === index,
  }));
}

/** One of those that remain stays the primary one. */
export function removeRepository(inputs: JsonRecord, index: number): void {
  const rows = repositoriesOf(inputs).toSpliced(index, 1);
  const [first] = rows;
  // With rows a and b, where b is primary, removing index 1 makes a primary. When nothing remains,
  // `first` is undefined and an empty list is stored.
  if (first && !rows.some(({ primary }) => primary)) first.primary = true;
  inputs['repositories'] = rows;
}
