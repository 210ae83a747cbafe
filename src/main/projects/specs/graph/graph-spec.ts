import type { ProjectSpec } from '#shared/records/project';

/** A spec with what its file says, as the graph is worked out from it. */
export interface GraphSpec extends Pick<
  ProjectSpec,
  'id' | 'title' | 'fileName' | 'specOrder' | 'status'
> {
  readonly content: string;
  /** The files that it writes, as `comparablePath` has them. */
  readonly expectedPaths: readonly string[];
}

/** Two paths that mean the same file on some system give the same text. */
export const comparablePath = (path: string): string =>
  path.replaceAll('\\', '/').replace(/^\.\//, '').toLowerCase();
