/*
 * Answers a widget from an endpoint of an imported API. The integration and its tool are looked
 * up, the method is checked, filters and parameters become arguments, and the call goes out
 * through `sharedRequest`. The checks come before the call, so that a refused method or widget
 * sends nothing. The reply is handed on with the shaping still to be done, next to the arguments
 * that filters can fill.
 */
import { apiToolResultData } from '#shared/connectors/api-tool-response';
import type { EndpointTool } from '#shared/connectors/endpoint-tools';
import type { WidgetDataSource } from '#shared/dashboards/definition';
import { isBlank } from '#shared/dashboards/record-value';
import { unconfiguredSourceError } from '#shared/dashboards/source-error';

import { apiIntegrationService } from '../../integrations/api-integration-service';
import { findEndpointTool } from '../../integrations/runtime/find-tool';
import { assertWanted } from '../queries/query-cancelled';
import { noConnector, resolveWidgetConnectorId } from './installed-connectors';
import { assertAllowed } from './marketplace-widgets';
import type { SourceAnswer, SourceContext } from './source-answer';
import { assertMethodReads, isHarmlessMethod } from './request-methods';
import { sharedRequest } from './shared-request';
import { guessedValue } from './template-values';
import { openArguments, resolveParameters, withFilters, withLists } from './tool-arguments';

/** Calls an endpoint of an imported API. */
export async function readApi(
  source: WidgetDataSource,
  context: SourceContext,
): Promise<SourceAnswer> {
  const { filterValues, signal, isProbe = false } = context;
  const integration =
    apiIntegrationService.get(source.connectorId) ??
    apiIntegrationService.get(resolveWidgetConnectorId(source) ?? '');
  if (!integration) throw noConnector(source);
  const unconfigured = unconfiguredSourceError(source);
  if (unconfigured) throw unconfigured;

  const { tool, endpoint } = findEndpointTool(integration, source.operation.trim());
  assertMethodReads(tool.http.method);
  if (!isHarmlessMethod(tool.http.method)) {
    assertAllowed(source, context, `call “${tool.name}” of “${integration.name}” at each refresh`);
  }
  const resolved = Object.entries(resolveParameters(source.parameters, filterValues));
  // A filter without a value asks for nothing.
  const own = Object.fromEntries(resolved.filter(([, value]) => value !== ''));
  const open = openArguments(own, filterValues, tool.inputSchema);
  const given = withFilters(own, filterValues, open);
  const toolArguments = withLists(isProbe ? withGuesses(tool, given) : given, tool.inputSchema);

  // Widgets that ask with equal arguments share one call, and another filter value makes another
  // key. `JSON.stringify` keeps the order of the arguments, so the same ones in another order
  // count as different.
  const key = `api:${integration.id}:${tool.name}:${JSON.stringify(toolArguments)}`;
  // The call gets no signal, because others may be waiting for it too. Whether this widget still
  // wants the answer is checked once it is there.
  const reply = await sharedRequest(key, () =>
    apiIntegrationService.executeTool(integration.id, tool.name, toolArguments),
  );
  assertWanted(signal);
  const answer = apiToolResultData(reply, tool.name);
  const { jsonPath, sheetColumns, recordShape } = source;
  // The items of several pages were collected from that path already.
  const isCollected =
    reply.pagination !== undefined &&
    Array.isArray(answer) &&
    plainPath(jsonPath) === plainPath(endpoint.pagination?.itemsPath);
  // For collected items `jsonPath` is left out, as it would be looked for a second time, inside
  // the items.
  return {
    data: {
      kind: 'answer',
      answer,
      shaping: { ...(!isCollected && { jsonPath }), sheetColumns, recordShape },
    },
    openArguments: open,
    ...(reply.pagination?.limitReached && Array.isArray(answer) && { rowLimit: answer.length }),
  };
}

/**
 * Brings two spellings of a path to one form for comparison: "$.data/items" and "/data/items/"
 * both become "data.items". A missing path becomes an empty text, so two missing paths are equal.
 */
const plainPath = (path = ''): string =>
  path
    .trim()
    .replace(/^\$?\.?/, '')
    .replaceAll('/', '.')
    .replace(/^\.+|\.+$/g, '');

/** Values for what the endpoint requires, so that it shows the fields of its records. */
function withGuesses(
  { http }: EndpointTool,
  given: Readonly<Record<string, unknown>>,
): Record<string, unknown> {
  // A guess must not change anything at the service, so a POST keeps its gaps.
  if (!isHarmlessMethod(http.method)) return given;
  const missing = http.parameters.filter(
    ({ required, argumentName }) => required && isBlank(given[argumentName]),
  );
  // The guesses come last and replace blank values, which count as missing. Values that are not
  // blank stay as given.
  return {
    ...given,
    ...Object.fromEntries(
      missing.map(({ argumentName, name, type }) => [
        argumentName,
        type === 'number' || type === 'integer' ? 1 : guessedValue(name),
      ]),
    ),
  };
}
