import { type EndpointTool, toolsForIntegration } from '#shared/connectors/endpoint-tools';
import { NonRetryableError } from '#shared/errors';
import type { ApiEndpoint } from '#shared/records/api-endpoint';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';

type Matches = (tool: EndpointTool, name: string) => boolean;

const lower = (name: string) => name.trim().toLowerCase();

/** From the surest to the loosest. A looser one never wins over the exact name of another tool. */
const WAYS_TO_NAME: readonly Matches[] = [
  (tool, name) => tool.name === name,
  (tool, name) => tool.http.endpointId === name,
  (tool, name) => tool.name.toLowerCase() === lower(name),
  (tool, name) => tool.http.endpointId.toLowerCase() === lower(name),
  (tool, name) => tool.name.toLowerCase() === lower(name).replace(/[^a-z0-9_-]+/g, '-'),
  (tool, name) => tool.description === name,
];

/** The tool that people and models mean by a name, with its endpoint. */
export function findEndpointTool(
  integration: StoredApiIntegration,
  name: string,
): { readonly tool: EndpointTool; readonly endpoint: ApiEndpoint } {
  const tools = toolsForIntegration(integration);
  for (const matches of WAYS_TO_NAME) {
    const index = tools.findIndex((tool) => matches(tool, name));
    const tool = tools[index];
    const endpoint = integration.endpoints[index];
    if (tool && endpoint) return { tool, endpoint };
  }
  throw new NonRetryableError(`Connector "${integration.name}" has no tool named "${name}".`);
}
