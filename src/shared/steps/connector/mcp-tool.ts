/*
 * Describes the step that calls a tool of a connector, and checks the JSON objects that go with
 * the call. Two small helpers keep the entry short: connectorObject makes one rule for each JSON
 * input, and connectorDetail makes the matching text field. The sign-in data passes two rules in
 * turn, first that it is an object at all, then that its type and place are known. The result keys
 * depend on the step, because a database connector yields more of them.
 */
import {
  DATABASE_SUFFIXES,
  isDatabaseConnectorStep,
} from '#shared/steps/database/database-connector';
import { resultKeyField, yesNoField } from '#shared/steps/editor-fields';
import { fault, isUnset, required, rules, type StepRule } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFieldDescriptor } from '#shared/steps/step-editor';
import type { StepFacts } from '#shared/steps/step-facts';
import { plainText } from '#shared/workflow/json-value';
import { objectInput, templateReference } from '#shared/workflow/step-inputs';

/**
 * The wording goes into the message, so 'dynamic headers' gives "requires dynamic headers to be a
 * JSON object."
 */
const connectorObject = (key: string, wording: string): StepRule =>
  fault((step) => {
    const value = step.inputs[key];
    const isReference = typeof value === 'string' && templateReference(value);
    // An input passes when it is unset, when it is a reference to a template, or when it can be
    // read as an object. The reference is let through since its value is not there before the run.
    return isUnset(value) || isReference || objectInput(step, key)
      ? undefined
      : `requires ${wording} to be a JSON object.`;
  });

/**
 * The type is put into lower case before it is looked up here, so new entries have to be in lower
 * case.
 */
const AUTHENTICATION_TYPES = ['inherit', 'none', 'bearer', 'api-key', 'basic', 'header'];

/**
 * Gives the fields for web API details one kind and one section. The sign-in field spreads the
 * result and adds a help text.
 */
const connectorDetail = (key: string, label: string, placeholder: string): StepFieldDescriptor => ({
  key,
  label,
  kind: 'textarea',
  placeholder,
  section: 'Web API connectors',
});

/**
 * The required rule for the connector accepts either connectorId or serverId. toolName is required
 * in the contract, in validate and in the form. The form starts with '{}' as arguments, which is
 * an empty object and so fits the rule for them.
 */
export const facts: StepFacts = {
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
  capability: 'use your connectors and MCP servers',
  taskStatus: 'EXECUTING',
  // A function of the step is needed here, as the endings for databases are added only when the
  // step uses a database connector. byOutputKey returns a function itself, which is called at once
  // with the same step.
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
      // Without an object there is no type to check. Text that is not an object is left to the
      // rule above, so it is not reported twice.
      if (!authentication) return undefined;
      // Lower case makes "Bearer" and "bearer" the same.
      const type = plainText(authentication.type).toLowerCase();
      if (!AUTHENTICATION_TYPES.includes(type)) {
        return 'has an unsupported dynamic authentication type.';
      }
      // An API key may travel in a header or in the query, so its place must be named. { "type":
      // "api-key", "in": "Query" } passes, and "in": "cookie" is reported. The other types need no
      // place.
      return type === 'api-key' &&
        !['header', 'query'].includes(plainText(authentication.in).toLowerCase())
        ? 'requires API-key authentication "in" to be "header" or "query".'
        : undefined;
    }),
  ),
  editor: {
    group: 'integrations',
    label: 'Connector Tool',
    description: 'Uses a tool of a connected service, such as a chat, a tracker or your own API.',
    icon: 'plug',
    alsoFoundAs: 'slack, post, jira, github, tool, integration, mcp, service, calendar',
    inputs: [
      {
        key: 'connectorId',
        label: 'Connector',
        kind: 'select',
        required: true,
        help: 'The service that does the work. Add more under Connectors.',
      },
      {
        key: 'toolName',
        label: 'Tool',
        kind: 'select',
        required: true,
        help: 'What the service should do.',
      },
      {
        key: 'arguments',
        label: 'What the tool gets (JSON)',
        kind: 'textarea',
        placeholder: '{\n  "query": "{{ input.message }}"\n}',
      },
      yesNoField('confirmDestructive', 'Allow destructive operations', [
        'false',
        'Yes — it may delete data',
        'No — stop before anything is deleted',
      ]),
      resultKeyField('mcpResult'),
      connectorDetail('pathParameters', 'Path parameters (JSON)', '{ "id": "42" }'),
      connectorDetail('queryParameters', 'Query parameters (JSON)', '{ "page": 1 }'),
      connectorDetail('headers', 'Headers (JSON)', '{ "Accept-Language": "en" }'),
      {
        ...connectorDetail(
          'authentication',
          'Sign-in for this step (JSON)',
          '{ "type": "bearer", "token": "{{ secrets.API_TOKEN }}" }',
        ),
        help: 'Leave blank to sign in as the connector does.',
      },
      {
        ...yesNoField('failOnHttpError', 'When the service answers with an error', [
          'true',
          'Fail the step',
          'Go on with the answer',
        ]),
        section: 'Web API connectors',
      },
    ],
    startInputs: { serverId: '', toolName: '', arguments: '{}' },
  },
};
