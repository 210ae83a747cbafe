import {
  DATABASE_SUFFIXES,
  isDatabaseConnectorStep,
} from '#shared/steps/database/database-connector';
import { fault, isUnset, required, rules, type StepRule } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { plainText } from '#shared/workflow/json-value';
import { objectInput, templateReference } from '#shared/workflow/step-inputs';

const connectorObject = (key: string, wording: string): StepRule =>
  fault((step) => {
    const value = step.inputs[key];
    const isReference = typeof value === 'string' && templateReference(value);
    return isUnset(value) || isReference || objectInput(step, key)
      ? undefined
      : `requires ${wording} to be a JSON object.`;
  });

const AUTHENTICATION_TYPES = ['inherit', 'none', 'bearer', 'api-key', 'basic', 'header'];

export const mcpToolStep: StepFacts = {
  contract: {
    type: 'MCP_TOOL',
    title: 'MCP Connector Tool',
    category: 'integration',
    description: 'Executes an MCP connector tool.',
    inputs: { toolName: 'query', connectorId: 'postgres', outputKey: 'mcpResult' },
    requiredInputs: ['toolName'],
    outputs: [{ key: 'mcpResult', type: 'object', description: 'Result returned by MCP tool' }],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  comesLater: true,
  resultKeys: (step) =>
    byOutputKey('mcpResult', ...(isDatabaseConnectorStep(step) ? DATABASE_SUFFIXES : []))(step),
  validate: rules(
    'Connector Tool',
    required(['connectorId', 'serverId'], 'requires a connector.'),
    required('toolName', 'requires a tool.'),
    connectorObject('arguments', 'arguments'),
    connectorObject('pathParameters', 'dynamic path parameters'),
    connectorObject('queryParameters', 'dynamic query parameters'),
    connectorObject('headers', 'dynamic headers'),
    connectorObject('authentication', 'dynamic authentication'),
    fault((step) => {
      const authentication = objectInput(step, 'authentication');
      if (!authentication) return undefined;
      const type = plainText(authentication.type).toLowerCase();
      if (!AUTHENTICATION_TYPES.includes(type)) {
        return 'has an unsupported dynamic authentication type.';
      }
      return type === 'api-key' &&
        !['header', 'query'].includes(plainText(authentication.in).toLowerCase())
        ? 'requires API-key authentication "in" to be "header" or "query".'
        : undefined;
    }),
  ),
};
