/*
 * Declares the steps that call outside services, over HTTP or through an MCP connector, as data
 * that is checked against the shared contract type.
 */
import type { StepType } from '#shared/step-types';
import type { StepContract } from '#shared/workflow-contracts/step-contract';

/**
 * HTTP_REQUEST names its result through responseKey, where MCP_TOOL uses outputKey, so code that
 * looks for outputKey alone misses the first. MCP_TOOL requires toolName but not connectorId.
 */
export const integrationContracts = {
  HTTP_REQUEST: {
    type: 'HTTP_REQUEST',
    title: 'HTTP Request',
    category: 'integration',
    description: 'Performs an HTTP API request (GET, POST, etc.).',
    inputs: {
      method: 'GET',
      url: 'https://api.example.com/items',
      responseKey: 'httpResponse',
      selfHealing: 'false',
    },
    requiredInputs: ['method', 'url'],
    outputs: [
      {
        key: 'httpResponse',
        type: 'object',
        description: 'HTTP response body, status, and headers',
      },
    ],
  },
  MCP_TOOL: {
    type: 'MCP_TOOL',
    title: 'MCP Connector Tool',
    category: 'integration',
    description: 'Executes an MCP connector tool.',
    inputs: { toolName: 'query', connectorId: 'postgres', outputKey: 'mcpResult' },
    requiredInputs: ['toolName'],
    outputs: [{ key: 'mcpResult', type: 'object', description: 'Result returned by MCP tool' }],
  },
} satisfies Partial<Record<StepType, StepContract>>;
