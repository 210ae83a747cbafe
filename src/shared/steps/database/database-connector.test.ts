/*
 * Pins down the rules of the database connector table: ids that convert both ways, operator
 * spellings, the refusal of templates in SQL, and the tools offered for each kind of connection.
 */
import { expect, test } from 'vitest';

import {
  connectionIdFromConnector,
  databaseConnectorId,
  findDatabaseConnectorTool,
  normalizeDatabaseFilterOperator,
  sqlTemplateError,
  toolsForConnection,
} from '#shared/steps/database/database-connector';

test('a connector id leads back to its connection', () => {
  expect(connectionIdFromConnector(databaseConnectorId('DB1'))).toBe('DB1');
  // The prefix followed by a blank names no connection, since the rest is trimmed to nothing.
  expect(connectionIdFromConnector('orvane.database. ')).toBeUndefined();
  expect(connectionIdFromConnector('DB1')).toBeUndefined();
});

// `constructor` is a property that plain objects inherit, so this row would fail if the aliases
// were looked up in an object instead of a Map.
test.each([
  [' <> ', 'neq'],
  ['', 'eq'],
  [undefined, 'eq'],
  ['NOT-NULL', 'is-not-null'],
  ['constructor', undefined],
])('the operator %j means %s', (raw, operator) => {
  expect(normalizeDatabaseFilterOperator(raw)).toBe(operator);
});

test('SQL with a template is refused with the way to bind the value', () => {
  // The quotes and the line break of the template have to come back escaped, so that the suggested
  // parameters are valid JSON. Only the first template is quoted, not `{{ b }}`.
  expect(sqlTemplateError('SELECT \'{{ results."a"\n }}\' {{ b }}')).toContain(
    'e.g. {"value": "{{ results.\\"a\\"\\n }}"}.',
  );
  // Closing braces that come before the opening ones make no template.
  expect(sqlTemplateError('SELECT 1 -- }} {{')).toBeUndefined();
});

test('tools declare their inputs as text, and a read-only connection offers no writing ones', () => {
  expect(findDatabaseConnectorTool('update-rows')).toMatchObject({
    inputNames: ['table', 'values', 'filters', 'allowAllRows'],
    jsonInputs: ['values', 'filters'],
    inputSchema: {
      properties: {
        values: {
          type: 'string',
          description: 'Columns to set, as an object keyed by column name. Supply as JSON text.',
        },
      },
      required: ['table', 'values'],
      additionalProperties: false,
    },
  });
  // Without required inputs the schema leaves `required` out instead of giving an empty list.
  expect(findDatabaseConnectorTool('describe-schema')?.inputSchema).not.toHaveProperty('required');
  expect(toolsForConnection(true).map((tool) => tool.name)).toEqual([
    'fetch-rows',
    'query-sql',
    'describe-schema',
  ]);
  expect(toolsForConnection(false)).toHaveLength(8);
});
