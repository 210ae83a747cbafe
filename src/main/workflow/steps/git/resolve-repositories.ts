import type { JsonRecord } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { standIn } from '../../../standin';

/** A repository that a clone step fetches. */
export interface ResolvedRepository {
  /** With user name and password, if it was given with them. */
  readonly url: string;
  /** The name of its folder. */
  readonly name: string;
  /** Empty for the default branch. */
  readonly branch: string;
  readonly primary: boolean;
}

export const { resolveRepositories } = standIn('Cloning repositories', () => ({
  resolveRepositories: (_inputs: JsonRecord, _context: StepContext): ResolvedRepository[] => [],
}));
