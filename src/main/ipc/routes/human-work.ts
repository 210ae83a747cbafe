/*
 * Lists work items, updates them, adds comments and gathers the evidence for a task.
 */
import * as channels from '#shared/channels/human-work';

import { updateWorkItem } from '../../human-work/approval-gate';
import { humanWorkService } from '../../human-work/human-work-service';
import { routesFor } from '../handle';

export const humanWorkRoutes = routesFor(channels, {
  list: () => humanWorkService.list(),
  // Updates go through the approval gate module, not the service used by the other handlers;
  // calling the service directly would bypass it.
  update: ({ id, ...patch }) => updateWorkItem(id, patch),
  comment: ({ id, ...comment }) => humanWorkService.comment(id, comment),
  taskEvidence: ({ taskId }) => humanWorkService.taskEvidence(taskId),
});
