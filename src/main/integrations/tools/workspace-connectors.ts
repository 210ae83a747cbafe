import { NonRetryableError } from '#shared/errors';

import type { ConnectorSourceService } from '../connector-source';
import {
  WORKSPACE_CONNECTOR_ID,
  WORKSPACE_CONNECTOR_NAME,
  WORKSPACE_CONNECTOR_TOOLS,
} from './workspace-tools';

export const needsWorkspace = (toolName: string): string =>
  `"${toolName}" works on a task workspace, so it can only be used from a workflow.`;

/** The one connector that is always there. Its tools run in steps, which have a folder to work in. */
export const workspaceConnectors: ConnectorSourceService = {
  source: 'workspace',
  list: () => [
    {
      id: WORKSPACE_CONNECTOR_ID,
      name: WORKSPACE_CONNECTOR_NAME,
      enabled: true,
      tools: WORKSPACE_CONNECTOR_TOOLS,
      status: { status: 'ready', statusLabel: 'Ready', statusDetail: '' },
    },
  ],
  async run(_, toolName) {
    throw new NonRetryableError(needsWorkspace(toolName));
  },
};
