/*
 * Sends one real request for an endpoint as it stands in the editor, and reports how it was
 * answered. The draft is completed from the stored connector by the same rules as a save, so
 * hidden values and the credential are used for the address they belong to. Address, headers and
 * body are then built in turn, and a template left in any of them stops the test before the
 * request goes out. In the report, sensitive headers and query parameters are replaced by a
 * marker.
 */
import { assertSafeDestinationUrl } from '#node/network/destination-guard';
import { withinTime } from '#node/within-time';
import { movesElsewhere } from '#shared/connectors/moves-elsewhere';
import { normalizeEndpoints } from '#shared/connectors/normalize-endpoints';
import { fillPathParameters } from '#shared/connectors/path-parameters';
import type { EndpointTestResult } from '#shared/records/api-document';
import type { ApiEndpoint, ApiParameter } from '#shared/records/api-endpoint';

import { apiIntegrationRepo } from '../../database/repos/api-integration-repo';
import { resolveConnectorRequestUrl } from '../../http/connector-address';
import { fetchWithValidatedRedirects } from '../../http/fetch-with-validated-redirects';
import { applyInitialPagination } from '../../http/pagination';
import { setQueryParameter } from '../../http/query-pairs';
import { readResponseTextCapped } from '../../http/read-response';
import { effectiveCredential } from '../records/effective-credential';
import type { ApiIntegrationChange } from '../records/integration-change';
import { withKeptValues } from '../records/kept-values';
import { validateBaseUrl } from '../records/integration-records';
import { connectorHeaders, headersOf, staysWithConnector } from './connector-headers';
import { applyConnectorCredential } from './runtime-authentication';
import { BODILESS_METHODS } from './tool-request';

/**
 * Covers redirects and the reading of the body as well, since both happen inside the timed call.
 */
const ENDPOINT_TEST_TIMEOUT_MS = 15_000;
/**
 * A longer answer does not fail the test. It is cut, and the result says so in bodyTruncated.
 */
const ENDPOINT_TEST_MAX_BYTES = 1024 * 1024;

const REDACTED = '[redacted]';
/**
 * The words count anywhere in a name, so "X-Api-Key" and "X-Auth-Token" both match. Those in the
 * last group have to be the whole name.
 */
const SENSITIVE_HEADER_PATTERN =
  /authorization|bearer|token|password|secret|credential|api.?key|^(?:cookie|set-cookie|proxy-authenticate)$/i;
const SENSITIVE_PARAMETER = /token|secret|password|signature|sig|api.?key/i;

interface EndpointTest {
  /** As it is in the editor. */
  readonly integration: ApiIntegrationChange;
  readonly endpointId: string;
  /** A sample for each variable of the path. */
  readonly pathParams?: readonly ApiParameter[] | undefined;
}

/** Sends one request to an endpoint that is being edited, with its sample values. */
export async function testEndpoint({
  integration: given,
  endpointId,
  pathParams = [],
}: EndpointTest): Promise<EndpointTestResult> {
  const stored = given.id ? apiIntegrationRepo.get(given.id) : null;
  const integration = withKeptValues(given, stored);
  const { id = '', name, baseUrl, authQueryParam = null, authHeader = null } = integration;
  if (!name.trim()) throw new Error('Integration name is required before testing.');
  if (!baseUrl.trim()) throw new Error('Base URL is required before testing an endpoint.');
  validateBaseUrl(baseUrl);
  // Normalized as in a save, so a path written as "mails" is tested as "/mails", the form that
  // would be stored.
  const endpoint = normalizeEndpoints(integration.endpoints).find((one) => one.id === endpointId);
  if (!endpoint) throw new Error('Choose a valid endpoint to test.');

  const url = testUrl(baseUrl, endpoint, pathParams);
  const headers = connectorHeaders(integration.headers ?? []);
  // An endpoint's header replaces the connector's header of the same name.
  for (const [header, value] of headersOf(endpoint.headers ?? [])) headers.set(header, value);
  // References to secrets in the connector's own headers are filled in by now. Whatever is still
  // in double braces would be sent literally, so it is refused.
  for (const [header, value] of headers) refuseTemplate(`Header "${header}"`, value);
  // A browser sign-in is held for the saved connector and its address, so a draft that is new or
  // has moved cannot use it.
  const isSaved = stored !== null && !movesElsewhere(stored.baseUrl, baseUrl);
  if (integration.authType === 'oauth2' && !isSaved) {
    throw new Error('Save this integration before testing its managed OAuth connection.');
  }
  const authValue = effectiveCredential(stored, integration);
  const authentication = { ...integration, id, authHeader, authQueryParam, authValue };
  // Comes after the template check on headers, so a credential that happens to contain double
  // braces is not mistaken for a template.
  await applyConnectorCredential({ url, headers }, authentication);

  const { method } = endpoint;
  const body = BODILESS_METHODS.includes(method) ? undefined : testBody(endpoint);
  // A body is taken for JSON unless a header says otherwise.
  if (body && !headers.has('content-type')) headers.set('content-type', 'application/json');

  const startedAt = performance.now();
  const limit = { ms: ENDPOINT_TEST_TIMEOUT_MS, timeoutMessage: 'Endpoint test timed out.' };
  return withinTime(limit, async (signal) => {
    const response = await fetchWithValidatedRedirects(
      url,
      { method, headers, body, signal },
      {
        label: 'Endpoint test',
        allowInsecureTls: integration.allowInsecureTls ?? stored?.allowInsecureTls ?? false,
        isSensitiveHeader: staysWithConnector,
      },
    );
    const answer = await readResponseTextCapped(response, ENDPOINT_TEST_MAX_BYTES, {
      onOverflow: 'truncate',
    });
    // A status such as 404 is reported with ok set to false, not thrown, because the answer is
    // what the user wants to see.
    const { ok, status, statusText } = response;
    return {
      ok,
      status,
      statusText,
      durationMs: Math.round(performance.now() - startedAt),
      url: redactUrl(url, authQueryParam),
      bodyPreview: answer.text,
      bodyTruncated: answer.truncated,
      bodyBytes: answer.bytes,
      headers: Array.from(response.headers, ([header, value]) => ({
        name: header,
        value: SENSITIVE_HEADER_PATTERN.test(header) ? REDACTED : value,
      })),
    };
  });
}

function testUrl(
  baseUrl: string,
  { name, method, path, params = [], pagination }: ApiEndpoint,
  pathParams: readonly ApiParameter[],
): URL {
  const samples = new Map(pathParams.map(({ key, value }) => [key.trim(), value]));
  const filledPath = fillPathParameters(path, (variable) => {
    const sample = samples.get(variable);
    // Encoded so that a sample stays within its path segment: "a/b" becomes "a%2Fb". An empty
    // sample counts as missing.
    if (sample) return encodeURIComponent(sample);
    throw new Error(`Path variable "${variable}" needs a sample value before testing.`);
  });
  const url = resolveConnectorRequestUrl(baseUrl, filledPath, `Endpoint "${name}"`);
  // The base address was checked before. This checks the finished one, with the path joined to it.
  assertSafeDestinationUrl(url, 'Endpoint test URL');
  for (const { key, value, valueType } of params) {
    // A description names all that may be sent. What it gives no value is left out.
    if (!key.trim() || (valueType && !value)) continue;
    refuseTemplate(`Query parameter "${key}"`, value);
    setQueryParameter(url, key.trim(), value);
  }
  // Added after the sample parameters, and for GET only.
  if (method === 'GET' && pagination) applyInitialPagination(url, pagination);
  return url;
}

function testBody({ bodyTemplate = '' }: ApiEndpoint): string | undefined {
  if (containsUnresolvedTemplate(bodyTemplate)) {
    throw new Error(
      'Body template contains unresolved variables. Fill sample values before testing.',
    );
  }
  // A body of nothing but white space is not sent. Any other goes out exactly as written,
  // untrimmed.
  return bodyTemplate.trim() ? bodyTemplate : undefined;
}

function refuseTemplate(place: string, value: string): void {
  if (containsUnresolvedTemplate(value)) {
    throw new Error(`${place} contains an unresolved template.`);
  }
}

/**
 * Something must stand between the braces: "{{ id }}" matches, while "{{}}" and the single braces
 * of plain JSON do not.
 */
const containsUnresolvedTemplate = (text: string): boolean => /\{\{[^}]+\}\}/.test(text);

/** The address as the editor shows it. */
function redactUrl(address: URL, credentialParameter: string | null): string {
  // Changes a copy, because the original is the address of the request itself. Its names are
  // collected in a set, so one that occurs twice is handled once.
  const url = new URL(address);
  for (const name of new Set(address.searchParams.keys())) {
    // The user chooses the name of the credential's parameter, and one such as "k" would slip past
    // the pattern, so it is compared separately.
    if (SENSITIVE_PARAMETER.test(name) || name === credentialParameter) {
      setQueryParameter(url, name, REDACTED);
    }
  }
  return url.href;
}
