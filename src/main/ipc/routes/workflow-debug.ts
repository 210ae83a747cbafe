import * as channels from '#shared/channels/workflow-debug';

import { dataMappingService } from '../../workflow/steps/data/data-mapping-service';
import { routesFor } from '../handle';

export const workflowDebugRoutes = routesFor(channels, {
  mappingPreview: (request) => dataMappingService.preview(request),
});
