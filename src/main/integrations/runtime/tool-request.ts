/*
 * Builds the HTTP request for one tool call without sending it. The arguments become one map of
 * values, and the bindings of the tool spread these over path, query, headers and cookies. What
 * the caller sets for this one call is applied after the tool's own query and headers, so it wins.
 * The credential comes after both, because signing in depends on what is already there. The body
 * is made last, either from one whole argument or from the endpoint's template.
 */
import { assertSafeDestinationUrl } from '#node/network/destination-guard';
import { fillBodyTemplate, isCompleteBody } from '#shared/connectors/body-template';
import type { EndpointTool, ParameterBinding } from '#shared/connectors/endpoint-tools';
import { fillPathParameters } from '#shared/connectors/path-parameters';
import { NonRetryableError } from '#shared/errors';
import type { ApiEndpoint, ApiPagination } from '#shared/records/api-endpoint';
import { isRecord, plainText, recordOf } from '#shared/workflow/json-value';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';
import { resolveConnectorRequestUrl } from '../../http/connector-address';
import { applyInitialPagination } from '../../http/pagination';
import { appendQueryPair, removeQueryParameter } from '../../http/query-pairs';
import { connectorHeaders } from './connector-headers';
import { givenArguments, type ToolArguments } from './given-arguments';
import { applyRuntimeAuthentication } from './runtime-authentication';
import {
  type ConnectorRuntimeRequest,
  setRuntimeHeader,
  setRuntimeQueryParameter,
} from './runtime-request';
import { missingToolArgument } from './tool-arguments';
import {
  cookiePairs,
  headerParameterValue,
  queryPairs,
  serializePathParameter,
} from './written-parameters';

/** The methods that send no body. */
export const BODILESS_METHODS = ['GET', 'HEAD', 'OPTIONS'];

/**
 * The URL and headers already carry the credential. The body is undefined when none is to be sent.
 */
export interface ToolRequest {
  readonly url: URL;
  readonly method: string;
  readonly headers: Headers;
  readonly body: string | undefined;
  /** Absent when the caller asks for one page itself. */
  readonly pagination: ApiPagination | undefined;
}

interface ToolCall {
  readonly integration: StoredApiIntegration;
  readonly tool: EndpointTool;
  readonly endpoint: ApiEndpoint;
  readonly toolArguments: ToolArguments;
  readonly runtimeRequest?: ConnectorRuntimeRequest | undefined;
  /** For the headers of the connector; the global ones when absent. */
  readonly secrets?: Readonly<Record<string, string>> | undefined;
}

/** Puts the arguments of a call where its endpoint wants them, and signs it in. */
export async function toolRequest({
  integration,
  tool,
  endpoint,
  toolArguments,
  runtimeRequest = {},
  secrets,
}: ToolCall): Promise<ToolRequest> {
  const { method } = tool.http;
  const { pathParameters, queryParameters = {}, headers: ownHeaders = {} } = runtimeRequest;
  // The map is keyed by argument name, which can differ from the name on the wire; each binding
  // holds both.
  const values = givenArguments(tool, toolArguments, pathParameters);

  const url = resolveConnectorRequestUrl(
    integration.baseUrl,
    pathOf(tool, values),
    `Endpoint "${tool.name}"`,
  );
  // Stands before the query and the credential are written, so an error here ends the call before
  // either is prepared.
  assertSafeDestinationUrl(url, 'Connector tool URL');
  for (const [binding, value] of filled(tool, 'query', values)) {
    // Removed once per binding, before its pairs are appended: the argument replaces a parameter
    // already on the URL, while a list such as [1, 2] can still add the same name twice.
    removeQueryParameter(url, binding.name);
    for (const [name, text] of queryPairs(binding, value)) {
      appendQueryPair(url, name, text, binding.allowReserved);
    }
  }
  // These follow the tool's arguments and replace those of the same name; null leaves the
  // parameter removed.
  for (const [name, value] of Object.entries(queryParameters)) {
    setRuntimeQueryParameter(url, name, value);
  }
  // Has to wait until the query is filled: a page parameter that is already on the URL means the
  // caller picks the page, and then no pagination is followed.
  const pagination = method === 'GET' ? followedPagination(endpoint, url) : undefined;
  if (pagination) applyInitialPagination(url, pagination);

  if (endpoint.bodyFormat === 'upload') {
    throw new NonRetryableError(`"${tool.name}" takes an uploaded file, which Orvane cannot send.`);
  }
  const headers = connectorHeaders([...integration.headers, ...ownHeadersOf(endpoint)], secrets);
  for (const [binding, value] of filled(tool, 'header', values)) {
    setRuntimeHeader(headers, binding.name, headerParameterValue(binding, value));
  }
  for (const [name, value] of Object.entries(ownHeaders)) setRuntimeHeader(headers, name, value);
  // Names and values are encoded before they are joined, so a semicolon cannot split a cookie:
  // ['id', 'a;b'] becomes "id=a%3Bb".
  const cookies = filled(tool, 'cookie', values)
    .flatMap(([binding, value]) => cookiePairs(binding, value))
    .map((pair) => pair.map(encodeURIComponent).join('='));
  if (cookies.length > 0) {
    // Adds to a cookie header set above instead of replacing it. filter(Boolean) drops the null of
    // an absent header.
    headers.set('cookie', [headers.get('cookie'), ...cookies].filter(Boolean).join('; '));
  }
  // Must follow the header steps: a bearer connector leaves an authorization header that is
  // already set alone, and a dynamic credential has to clear what they wrote in the connector's
  // places.
  await applyRuntimeAuthentication({ url, headers }, integration, runtimeRequest.authentication);

  const body = BODILESS_METHODS.includes(method)
    ? undefined
    : bodyOf(tool, endpoint, values, toolArguments.body);
  // Only a default: a content type that an earlier step has set stays.
  if (body !== undefined && !headers.has('content-type')) {
    const isForm = endpoint.bodyFormat === 'form';
    headers.set('content-type', isForm ? 'application/x-www-form-urlencoded' : 'application/json');
  }
  return { url, method, headers, body, pagination };
}

/**
 * What somebody typed for the endpoint. A header from a description is an example, and one with values
 * of a run is for its steps.
 */
const ownHeadersOf = ({ headers = [] }: ApiEndpoint) =>
  headers.filter(
    ({ value, valueType }) => value && !valueType && !/\{\{(?!\s*secrets\.)/.test(value),
  );

/**
 * A list repeats its name and a record becomes JSON: { a: [1, 2], b: { c: 1 } } gives
 * a=1&a=2&b=%7B%22c%22%3A1%7D.
 */
function formFields(value: unknown): string {
  const pairs = Object.entries(recordOf(value)).flatMap(([name, field]) =>
    (Array.isArray(field) ? field : [field]).map((each: unknown): [string, string] => [
      name,
      isRecord(each) ? JSON.stringify(each) : plainText(each),
    ]),
  );
  return new URLSearchParams(pairs).toString();
}

function pathOf({ name: tool, http }: EndpointTool, values: ReadonlyMap<string, unknown>): string {
  return fillPathParameters(http.path, (name) => {
    const binding = http.parameters.find(
      (bound) => bound.location === 'path' && bound.name === name,
    );
    // Empty text counts as missing, and so does a variable for which the tool has no path binding.
    const text = binding && serializePathParameter(binding, values.get(binding.argumentName));
    if (text) return text;
    // Without it, the address of one record would be that of all.
    throw new NonRetryableError(`Tool "${tool}" requires the path parameter "${name}".`);
  });
}

/**
 * Keeps the order of http.parameters. Null and blank text are dropped, while 0 and false stay and
 * are sent.
 */
function filled(
  { http }: EndpointTool,
  location: ParameterBinding['location'],
  values: ReadonlyMap<string, unknown>,
): [ParameterBinding, unknown][] {
  return http.parameters
    .filter((binding) => binding.location === location)
    .map((binding): [ParameterBinding, unknown] => [binding, values.get(binding.argumentName)])
    .filter(([, value]) => !missingToolArgument(value));
}

function followedPagination({ pagination }: ApiEndpoint, url: URL) {
  return pagination && !url.searchParams.has(pagination.parameter) ? pagination : undefined;
}

/** Numbers, lists and the like: a description has their places without quotes. */
const fieldsWithoutText = (template: string): ReadonlySet<string> =>
  new Set(Array.from(template.matchAll(/"([^"]+)":\s*\{\{/g), ([, name = '']) => name));

function bodyOf(
  { http }: EndpointTool,
  { bodyTemplate = '', bodyFormat }: ApiEndpoint,
  values: ReadonlyMap<string, unknown>,
  written: unknown,
): string | undefined {
  if (!http.hasBody) return undefined;
  // A body given as a whole wins over the template, which then only tells which empty fields to
  // leave out.
  if (values.has('body')) {
    const value = values.get('body');
    if (bodyFormat === 'form' && isRecord(value)) return formFields(value);
    // JSON that came as text stays as it is: its long numbers would lose digits.
    if (typeof written === 'string' && typeof value === 'object') return written;
    // Other text goes out as it stands; JSON.stringify would put quotes around it.
    if (typeof value === 'string') return value;
    const others = fieldsWithoutText(bodyTemplate);
    // The replacer goes by field name at every depth. With the template {"count": {{count}},
    // "note": "{{note}}"}, the value { count: '', note: '' } is sent as {"note":""}.
    return JSON.stringify(value, (name, field: unknown) =>
      field === '' && others.has(name) ? undefined : field,
    );
  }
  // A template that isCompleteBody turns down gives no body rather than an error.
  if (!isCompleteBody(bodyTemplate)) return undefined;
  // Leads from a name in the template to its argument name; a name without an entry is looked up
  // as it is.
  const names = new Map(http.bodyArguments.map(({ name, argumentName }) => [name, argumentName]));
  return fillBodyTemplate(bodyTemplate, (name) => values.get(names.get(name) ?? name));
}
