/*
 * Previews, lists and carries out the promotion of a workflow.
 */
import * as channels from '#shared/channels/workflow-promotion';

import { workflowPromotionService } from '../../workflows/promotion/promotion-service';
import { routesFor } from '../handle';

export const workflowPromotionRoutes = routesFor(channels, {
  promotionPreview: ({ id, target }) => workflowPromotionService.preview(id, target),
  promotionHistory: ({ id }) => workflowPromotionService.history(id),
  // The channel calls it "id" but the service expects "workflowId", so it is renamed here.
  promote: ({ id, ...request }) => workflowPromotionService.promote({ workflowId: id, ...request }),
});
