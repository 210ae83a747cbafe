/*
 * Presents the stored API integrations as one connector source, where listing turns each into a
 * connector with its tools and its current status, and running a tool is left to executeTool.
 */
import { toolsForIntegration } from '#shared/connectors/endpoint-tools';

import { apiIntegrationRepo } from '../../database/repos/api-integration-repo';
import { apiIntegrationStatus } from '../assert-api-integration-usable';
import type { ConnectorSourceService } from '../connector-source';
import { executeTool } from './execute-tool';

/** Every imported API as a connector, with a tool for each endpoint. */
export const apiConnectors: ConnectorSourceService = {
  source: 'api',

  // Nothing is filtered out here: a disabled connector is passed on with its flag, so callers have
  // to look at it.
  list: () =>
    apiIntegrationRepo.list().map((integration) => {
      const { id, name, enabled } = integration;
      const { status, label, detail } = apiIntegrationStatus(integration);
      return {
        id,
        name,
        enabled,
        tools: toolsForIntegration(integration),
        status: { status, statusLabel: label, statusDetail: detail },
      };
    }),

  run: executeTool,
};
