/*
 * Covers the stored workflows: creating, changing, validating, listing, their versions and their
 * runs. Nearly everything goes to the workflow service, with the marketplace service building the
 * bundle. Some requests carry an unsaved workflow in place of an id, such as validating or asking
 * for component upgrades.
 */
import * as channels from '#shared/channels/workflow';

import { marketplaceService } from '../../marketplace/marketplace-service';
import { workflowService } from '../../workflows/workflow-service';
import { routesFor } from '../handle';

export const workflowRoutes = routesFor(channels, {
  create: ({ workflow }) => workflowService.create(workflow),
  duplicate: ({ id }) => workflowService.duplicate(id),
  update: ({ id, workflow }) => workflowService.update(id, workflow),
  delete: ({ id }) => {
    workflowService.remove(id);
    // Tells the window which workflow is gone, as the result of the removal is not passed on.
    return { id };
  },
  validate: ({ workflow }) => workflowService.validate(workflow),
  list: () => workflowService.list(),
  get: ({ id }) => workflowService.get(id),
  marketplaceBundle: ({ id }) => marketplaceService.workflowPayload(id),
  usage: ({ id }) => workflowService.usage(id),
  history: ({ id }) => workflowService.history(id),
  runs: ({ id, limit }) => workflowService.runs(id, limit),
  runStats: () => workflowService.runStats(),
  componentUpgrades: ({ workflow }) => workflowService.componentUpgrades(workflow),
  versionSnapshot: ({ id, versionId }) => workflowService.versionSnapshot(id, versionId),
  restoreVersion: ({ id, versionId }) => workflowService.restoreVersion(id, versionId),
  resetDefault: () => workflowService.resetDefault(),
});
