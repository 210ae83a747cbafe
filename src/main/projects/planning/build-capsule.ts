import type { BuildCapsule } from '#shared/projects/build-capsule';

import { standIn } from '../../standin';

export const { buildProjectCapsule } = standIn('The build capsule', (missing) => ({
  buildProjectCapsule: async (_projectId: string): Promise<BuildCapsule> => missing(),
}));
