/*
 * Relays project generation, from clarifying questions to refined specs, to projectService. The
 * operationId names the generation to cancel.
 */
import * as channels from '#shared/channels/project-generation';

import { createLogger } from '../../core/logger';
import { projectService } from '../../projects/project-service';
import { routesFor } from '../handle';
import { warnIfUnsafeWorkspace } from '../unsafe-workspace';

const logger = createLogger('ipc:project');

export const projectGenerationRoutes = routesFor(channels, {
  generateClarify: (input) => projectService.clarifyGenerate(input),
  generate: (input) => {
    // Runs before generation starts. Its result is not read, so the request goes on with the same
    // location.
    warnIfUnsafeWorkspace(input.location, logger);
    return projectService.generate(input);
  },
  generateCancel: ({ operationId }) => projectService.cancelGenerate(operationId),
  refineSpecs: (input) => projectService.refineSpecs(input),
});
