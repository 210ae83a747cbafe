import type { Project } from '#shared/records/project';

import { standIn } from '../../standin';
import type { PlanRequest } from './plan-generation';

export const specRefinement = standIn('Updating specs with AI', (missing) => ({
  refineSpecs: async (_request: PlanRequest & { readonly id: string }): Promise<Project> =>
    missing(),
}));
