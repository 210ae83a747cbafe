/*
 * Checks how choosing an integration or an endpoint rewrites the inputs of a step, on plain
 * objects without an editor. The cases share one set of integrations: I, which the connector C
 * became, J, whose endpoint c has a body and a path parameter, and K, which has no endpoints.
 */
import type { ApiEndpoint } from '#shared/records/api-endpoint';
import type { ApiIntegration } from '#shared/records/integration';
import type { JsonRecord } from '#shared/workflow/json-value';

import { chooseEndpoint, chooseIntegration } from './integration-choice';

const endpoint = (id: string, path = '/') =>
  ({ id, name: id, method: 'POST', path }) as ApiEndpoint;
const integration = (id: string, ...endpoints: ApiEndpoint[]) =>
  ({ id, name: id, enabled: true, endpoints }) as unknown as ApiIntegration;

const known = {
  integrations: [
    integration('I', endpoint('a'), endpoint('b')),
    integration('J', { ...endpoint('c', '/users/{id}'), bodyTemplate: '{}' }, endpoint('b')),
    integration('K'),
  ],
  byConnector: new Map([['C', 'I']]),
};

it.each([
  ['I', { connectorId: 'C', integrationId: 'J' }, { connectorId: 'C', endpointId: 'a' }],
  ['J', { connectorId: 'C', endpointId: 'b' }, { integrationId: 'J', endpointId: 'b' }],
  ['I', { connectorId: 'lost' }, { connectorId: 'lost', integrationId: 'I', endpointId: 'a' }],
  ['K', { endpointId: 'a' }, { integrationId: 'K', endpointId: '' }],
])('chooses %s for a step with %o', (id, before, after) => {
  const inputs: JsonRecord = { ...before };
  chooseIntegration(inputs, id, known);
  // The method is left out of the comparison, as it is set just where an endpoint was found.
  const { method: _, ...chosen } = inputs;
  expect(chosen).toEqual(after);
});

it('takes from an endpoint what the step lacks', () => {
  const inputs: JsonRecord = { integrationId: 'J', method: 'GET', pathParams: { old: 1 } };
  chooseEndpoint(inputs, 'c', known);
  // The second call must not add the id parameter again.
  chooseEndpoint(inputs, 'c', known);
  expect(inputs).toEqual({
    integrationId: 'J',
    endpointId: 'c',
    method: 'POST',
    body: '{}',
    pathParams: [
      { key: 'old', value: '1' },
      { key: 'id', value: '{{ input.params.id }}' },
    ],
  });
  inputs['body'] = 'mine';
  chooseEndpoint(inputs, 'c', known);
  expect(inputs['body']).toBe('mine');
});
