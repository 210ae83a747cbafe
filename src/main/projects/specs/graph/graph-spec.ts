import type { ProjectSpec } from '#shared/records/project';

/** A spec with what its text says about its place among the others. */
export interface GraphSpec extends Pick<ProjectSpec, 'id' | 'title' | 'specOrder' | 'status'> {
  /** The files that it writes, as `comparablePath` has them. */
  readonly expectedPaths: readonly string[];
  readonly requiredSymbols: readonly string[];
  /** The ids of specs that it names as its prerequisites. */
  readonly references: ReadonlySet<string>;
  readonly layer: number;
}
