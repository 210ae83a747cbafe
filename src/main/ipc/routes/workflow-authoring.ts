/*
 * Drafts workflows. The drafting functions are the handlers themselves, so their first parameter
 * has to match the request of the channel.
 */
import * as channels from '#shared/channels/workflow-authoring';

import { clarifyWorkflow, generateWorkflow } from '../../workflows/drafting/generate-workflow';
import { refineWorkflow } from '../../workflows/drafting/refine-workflow';
import { routesFor } from '../handle';

export const workflowAuthoringRoutes = routesFor(channels, {
  clarify: clarifyWorkflow,
  generate: generateWorkflow,
  refine: refineWorkflow,
});
