import type { BuildPreparation } from '#shared/projects/readiness';

import { standIn } from '../../standin';
import type { ProjectRunOptions } from '../build-registry';

export interface BuildRequest extends ProjectRunOptions {
  readonly mode?: 'continue' | 'rebuild' | undefined;
}

export const buildEntry = standIn('Building projects', (missing) => ({
  /** Completes drafts, mends what has one right answer and starts the build or goes on with it. */
  build: async (_id: string, _request: BuildRequest): Promise<{ action: 'retry' | 'run' }> =>
    missing(),
  prepareForBuild: async (
    _id: string,
    _agent: { readonly providerId?: string | undefined; readonly model?: string | undefined },
  ): Promise<BuildPreparation> => missing(),
}));
