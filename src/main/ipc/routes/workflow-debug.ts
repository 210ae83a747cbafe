/*
 * Lets the user try out single steps of a workflow. Data kept for a step is addressed by the
 * workflow's id and the step's id, whereas preview, history and capture take the workflow itself
 * from the request, so they can work on one as it was sent.
 */
import * as channels from '#shared/channels/workflow-debug';

import { dataMappingService } from '../../steps/data/data-mapping-service';
import { workflowDebugService } from '../../workflows/debug/workflow-debug-service';
import { routesFor } from '../handle';

export const workflowDebugRoutes = routesFor(channels, {
  mappingPreview: (request) => dataMappingService.preview(request),
  debugList: ({ workflowId }) => workflowDebugService.list(workflowId),
  debugSave: ({ workflowId, stepId, fixture }) =>
    workflowDebugService.save(workflowId, stepId, fixture),
  debugClear: ({ workflowId, stepId }) => workflowDebugService.clear(workflowId, stepId),
  // Whether external execution is allowed is passed on as it came; no default is set here.
  debugPreview: ({ workflow, stepId, context, allowExternalExecution }) =>
    workflowDebugService.preview(workflow, stepId, context, allowExternalExecution),
  debugHistory: ({ workflow, stepId }) => workflowDebugService.history(workflow, stepId),
  debugCapture: ({ workflow, stepId, taskId }) =>
    workflowDebugService.capture(workflow, stepId, taskId),
});
