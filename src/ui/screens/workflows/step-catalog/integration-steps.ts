/*
 * Describes the steps that reach other systems: web requests, tools of connectors, and databases.
 * The entries are plain data. The form of MCP_TOOL is put together here from shared and local
 * helpers, whereas the five database entries get their fields from databaseStepFields, each with a
 * different word for the operation.
 */
import { databaseStepFields } from './database-fields';
import { resultKeyField, yesNoField } from './shared-fields';
import type { StepDescription, StepFieldDescriptor } from './step-entry';

/**
 * Fixes the kind and the section for the JSON fields that concern Web API connectors, so that they
 * stay together under one heading. Each call returns a new object. A field that needs more, such
 * as the help of authentication, spreads the result and adds to it.
 */
const connectorDetail = (key: string, label: string, placeholder: string): StepFieldDescriptor => ({
  key,
  label,
  kind: 'textarea',
  placeholder,
  section: 'Web API connectors',
});

/**
 * The selects for connectorId and toolName carry no options here, unlike format in QR_CODE. The
 * field failOnHttpError comes from yesNoField, so its section is added by a spread and must be
 * spelt exactly as in connectorDetail. DATABASE_SQL passes 'custom', not a word from its own type
 * name.
 */
export const integrationSteps: readonly StepDescription[] = [
  {
    type: 'HTTP_REQUEST',
    description: 'Asks a web service for data, or sends some to it.',
    icon: 'globe',
  },
  {
    type: 'MCP_TOOL',
    label: 'Connector Tool',
    description: 'Uses a tool of a connected service, such as a chat, a tracker or your own API.',
    icon: 'plug',
    inputs: [
      {
        key: 'connectorId',
        label: 'Connector',
        kind: 'select',
        required: true,
        help: 'The service that does the work. Add more under Integrations.',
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
      yesNoField('confirmDestructive', 'Allow a tool that deletes data', [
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
  },
  {
    type: 'DATABASE_FETCH',
    description: 'Reads the rows of a table that match your filters.',
    icon: 'database',
    inputs: databaseStepFields('fetch'),
  },
  {
    type: 'DATABASE_INSERT',
    description: 'Adds one or more rows to a table.',
    icon: 'plus',
    inputs: databaseStepFields('insert'),
  },
  {
    type: 'DATABASE_UPDATE',
    description: 'Changes the rows of a table that match your filters.',
    icon: 'pencil',
    inputs: databaseStepFields('update'),
  },
  {
    type: 'DATABASE_DELETE',
    description: 'Removes the rows of a table that match your filters.',
    icon: 'trash',
    inputs: databaseStepFields('delete'),
  },
  {
    type: 'DATABASE_SQL',
    description: 'Runs an SQL statement of your own, or creates a table.',
    icon: 'terminal',
    inputs: databaseStepFields('custom'),
  },
];
