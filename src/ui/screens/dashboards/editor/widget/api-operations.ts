import {
  type EndpointTool,
  type ParameterBinding,
  toolsForIntegration,
} from '#shared/connectors/endpoint-tools';
import type { ApiEndpoint } from '#shared/records/api-endpoint';
import type { ApiIntegration } from '#shared/records/integration';

import type { SelectOption } from '../../../../kit/select/select-option';

/** A request of an API, and how people know it. */
export interface ApiOperation {
  readonly id: string;
  readonly name: string;
  readonly tool: EndpointTool;
  /** By the names of its parameters, where the connector has some. */
  readonly usualValues: ReadonlyMap<string, string>;
}

/** A template is filled in by whoever sends the request. */
const usualValuesOf = (endpoint: ApiEndpoint | undefined): ReadonlyMap<string, string> =>
  new Map(
    [...(endpoint?.pathParameters ?? []), ...(endpoint?.params ?? [])]
      .filter(({ value }) => value && !value.includes('{{'))
      .map(({ key, value }) => [key, value]),
  );

export const operationsOf = (integration: ApiIntegration | undefined): readonly ApiOperation[] =>
  integration
    ? toolsForIntegration(integration).map((tool, index) => {
        const endpoint = integration.endpoints[index];
        const id = tool.http.endpointId;
        return { id, name: endpoint?.name || id, tool, usualValues: usualValuesOf(endpoint) };
      })
    : [];

/** By the name of its tool, its id or its own name. */
export const findOperation = (
  operations: readonly ApiOperation[],
  reference: string,
): ApiOperation | undefined =>
  operations.find(({ tool }) => tool.name === reference) ??
  operations.find(({ id }) => id === reference) ??
  operations.find(({ name }) => name === reference);

/** They only read. */
export const readsOnly = ({ tool }: ApiOperation): boolean => tool.permission === 'read';

/** Widgets may also ask by POST, as many services answer searches. */
export const isForWidgets = (operation: ApiOperation): boolean =>
  readsOnly(operation) || operation.tool.http.method === 'POST';

export const operationOption = ({ name, tool }: ApiOperation): SelectOption<string> => ({
  value: tool.name,
  label: name,
  hint: `${tool.http.method} ${tool.http.path}`,
  hintTone: 'muted',
});

/** The arguments of a request: what was entered under the same names, or else a likely value. */
export const argumentsFor = (
  { tool, usualValues }: ApiOperation,
  entered: Readonly<Record<string, unknown>>,
): Record<string, unknown> =>
  Object.fromEntries(
    tool.http.parameters.map((parameter) => [
      parameter.argumentName,
      (Object.hasOwn(entered, parameter.argumentName) && entered[parameter.argumentName]) ||
        (usualValues.get(parameter.name) ?? likelyValue(parameter)),
    ]),
  );

function likelyValue({ location, name }: ParameterBinding): string {
  if (location === 'path') return '1';
  return /status/i.test(name) ? 'available' : '';
}
