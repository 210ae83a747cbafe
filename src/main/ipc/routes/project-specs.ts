/*
 * Relays requests about project specs to projectSpecService. Listing and creating go by project
 * and kind, while the checkpoint calls need just the specId.
 */
import * as channels from '#shared/channels/project-specs';

import { projectSpecService } from '../../projects/project-spec-service';
import { routesFor } from '../handle';

export const projectSpecsRoutes = routesFor(channels, {
  specs: ({ projectId, kind }) => projectSpecService.list(projectId, kind),
  specCreate: ({ projectId, name, kind }) => projectSpecService.create(projectId, name, kind),
  specCheckpointDirection: ({ specId }) => projectSpecService.checkpointDirection(specId),
  specCheckpointRestore: ({ specId }) => projectSpecService.restoreCheckpoint(specId),
});
