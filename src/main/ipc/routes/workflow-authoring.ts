import * as channels from '#shared/channels/workflow-authoring';

import { standIn } from '../../standin';
import { routesFor } from '../handle';

const workflowDrafting = standIn('Writing workflows with AI', (missing) => ({
  clarify: missing,
  generate: missing,
  refine: missing,
}));

export const workflowAuthoringRoutes = routesFor(channels, workflowDrafting);
