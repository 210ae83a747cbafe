/*
 * Lists, stores and deletes secrets through secretsRepo. The workflowId goes along with each call,
 * so a key is looked up under the same workflow it was set for.
 */
import * as channels from '#shared/channels/secrets';

import { secretsRepo } from '../../database/repos/secrets-repo';
import { routesFor } from '../handle';

export const secretsRoutes = routesFor(channels, {
  list: ({ workflowId }) => secretsRepo.list(workflowId),
  set({ key, value, workflowId }) {
    secretsRepo.set(key, value, workflowId);
    return { ok: true };
  },
  delete({ key, workflowId }) {
    secretsRepo.delete(key, workflowId);
    return { ok: true };
  },
});
