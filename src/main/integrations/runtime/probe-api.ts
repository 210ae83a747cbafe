/*
 * Sends a single GET to an API and turns the outcome into a result with a sentence for the user.
 * It picks a path that needs no values, builds the address and headers, adds the credential if
 * there is one, and maps the status or the network failure to a message. A failed fetch becomes a
 * result, but an address or credential that is refused while the request is being built throws to
 * the caller.
 */
import { assertSafeDestinationUrl } from '#node/network/destination-guard';
import { pathParametersOf } from '#shared/connectors/path-parameters';
import { messageOf } from '#shared/errors';
import type { ConnectionProbeResult } from '#shared/records/api-document';
import type { ApiEndpoint, ApiParameter } from '#shared/records/api-endpoint';
import type { ApiAuthType } from '#shared/records/integration';

import { joinUrl, resolveConnectorRequestUrl } from '../../http/connector-address';
import { assertBasicCredentials } from '../../http/credentials';
import { fetchWithValidatedRedirects } from '../../http/fetch-with-validated-redirects';
import { type ApiDocumentSource, readApiDocument } from '../records/api-documents';
import { validateBaseUrl } from '../records/integration-records';
import { connectorHeaders, staysWithConnector } from './connector-headers';
import { applyConnectorCredential } from './runtime-authentication';

/**
 * The timeout message in `probeApi` spells out 15 seconds, so the two must change together.
 */
const TIMEOUT_MS = 15_000;

interface ProbedApi {
  readonly baseUrl: string;
  readonly endpoints: readonly ApiEndpoint[];
  readonly authType: ApiAuthType;
  readonly authHeader?: string | null | undefined;
  readonly authQueryParam?: string | null | undefined;
  readonly headers?: readonly ApiParameter[] | undefined;
  /** What the user wants to try. */
  readonly credential?: string | undefined;
  readonly allowInsecureTls?: boolean | undefined;
}

interface SpecConnectionTest extends ApiDocumentSource {
  readonly baseUrl?: string | undefined;
  readonly credential?: string | undefined;
  readonly allowInsecureTls?: boolean | undefined;
}

/** Probes the API that a document describes, at its own address or at the given one. */
export async function testSpecConnection({
  baseUrl,
  credential,
  allowInsecureTls,
  ...source
}: SpecConnectionTest): Promise<ConnectionProbeResult> {
  const document = await readApiDocument(
    source,
    'Paste an OpenAPI, Swagger, or Postman document (JSON or YAML) first.',
  );
  // A typed address that is blank once trimmed gives way to the document's own, which `??` would
  // not do.
  return probeApi({
    ...document,
    baseUrl: baseUrl?.trim() || document.baseUrl,
    credential,
    allowInsecureTls,
  });
}

/** Makes one harmless request to an API, and says in a sentence whether it can be used. */
export async function probeApi(api: ProbedApi): Promise<ConnectionProbeResult> {
  const baseUrl = api.baseUrl.trim();
  const silent = { reachable: false, authorized: false, status: null };
  if (!baseUrl) {
    const message =
      'No address is set for this API yet, so there is nothing to test. Add the base URL it is served from.';
    return { ...silent, testedPath: null, durationMs: 0, message };
  }
  // This and the next step stand outside the `try`, so what they throw is not reported as an
  // unreachable API.
  const testedPath = fixedPath(baseUrl, api.endpoints);
  const { url, headers } = await probeRequest(baseUrl, testedPath, api);

  const startedAt = performance.now();
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  // A function, so that the duration is measured when a result is put together, on success and on
  // failure alike.
  const tested = () => ({ testedPath, durationMs: Math.round(performance.now() - startedAt) });
  try {
    const response = await fetchWithValidatedRedirects(
      url,
      { headers, signal },
      {
        label: 'Connection test',
        allowInsecureTls: api.allowInsecureTls === true,
        isSensitiveHeader: staysWithConnector,
      },
    );
    const { status } = response;
    // Put together before the body is cancelled, so the duration leaves that out. `authorized`
    // only means that the status was neither 401 nor 403: a 404 or a 500 counts as authorized too.
    const result = { reachable: true, authorized: !needsLogin(status), status, ...tested() };
    // The status is all that is needed, so the body is dropped unread. Its errors are swallowed
    // because the `catch` below would otherwise call an API unreachable that has just answered.
    await response.body?.cancel().catch(() => {});
    return { ...result, message: describeAnswer(response, { ...api, baseUrl }, testedPath) };
  } catch (error) {
    // Nothing but the timeout can abort this signal, so an aborted signal means that time ran out.
    const message = signal.aborted
      ? `${baseUrl} did not answer within 15 seconds. It may be unreachable from this machine, or behind a VPN.`
      : `Could not reach ${baseUrl}: ${describeFailure(error)}`;
    return { ...silent, ...tested(), message };
  }
}

/** The first path that can be read as it stands. */
function fixedPath(baseUrl: string, endpoints: readonly ApiEndpoint[]): string {
  const { origin } = validateBaseUrl(baseUrl);
  const endpoint = endpoints.find(
    ({ method, path }) =>
      method === 'GET' &&
      !path.includes('{{') &&
      pathParametersOf(path).length === 0 &&
      URL.parse(joinUrl(baseUrl, path))?.origin === origin,
  );
  // Also the path for an API without endpoints.
  return endpoint?.path ?? '/';
}

async function probeRequest(baseUrl: string, path: string, api: ProbedApi) {
  const { authType, authHeader = null, authQueryParam = null } = api;
  const url = resolveConnectorRequestUrl(baseUrl, path, 'Connection test');
  // Checked before the credential is applied, so a refused destination never gets as far as
  // signing.
  assertSafeDestinationUrl(url, 'Connection test URL');
  const headers = connectorHeaders(api.headers ?? []);
  const authValue = api.credential?.trim();
  // OAuth has no token to try here, as the user signs in later. A blank credential sends the
  // request unsigned, which shows whether the API asks for one.
  if (authValue && authType !== 'oauth2' && authType !== 'none') {
    if (authType === 'basic') assertBasicCredentials(authValue);
    const authentication = { id: '', name: '', authType, authHeader, authQueryParam, authValue };
    // Works on `url` and `headers` in place: its result is not used, and the same two objects are
    // returned below.
    await applyConnectorCredential({ url, headers }, authentication);
  }
  return { url, headers };
}

const needsLogin = (status: number) => status === 401 || status === 403;

function describeAnswer(
  { ok, status, statusText }: Response,
  { baseUrl, authType, credential }: ProbedApi,
  testedPath: string,
): string {
  // For OAuth a 401 or 403 is the expected outcome of a probe without a token, so it must not read
  // as a rejected credential.
  const signsInLater = authType === 'oauth2';
  if (ok) {
    return signsInLater
      ? `Connected. ${baseUrl} answered — you'll sign in with your browser after import.`
      : `Connected. ${baseUrl} answered successfully.`;
  }
  if (needsLogin(status)) {
    if (signsInLater) {
      return `${baseUrl} is reachable and asked for sign-in, which is expected — you'll sign in with your browser after import.`;
    }
    return credential?.trim()
      ? 'The API answered but rejected this credential. Check that you pasted the whole value and that it has access to this API.'
      : 'The API answered and requires a credential. Add one above, then test again.';
  }
  if (status === 404) {
    return `${baseUrl} is reachable, but "${testedPath}" was not found there. The document may describe a different version of this API — check the base URL.`;
  }
  // The status text can be empty, as it is over HTTP/2, and trimming then leaves "500" without a
  // trailing space.
  return `${baseUrl} answered with an error (${`${status} ${statusText}`.trim()}). The connector will still be created; the address is reachable.`;
}

const CERTIFICATE = 'its HTTPS certificate could not be verified.';
const NOT_FOUND =
  'that address could not be found. Check the domain name, or whether it is only reachable on a private network.';

/**
 * Keyed by the error codes of Node and its TLS layer. A code that is not listed falls through to
 * the message of the failure itself.
 */
const FAILURES: Readonly<Record<string, string>> = {
  ENOTFOUND: NOT_FOUND,
  EAI_AGAIN: NOT_FOUND,
  ECONNREFUSED:
    'nothing is listening at that address. Check the port and whether the service is running.',
  ECONNRESET: 'the connection was closed before an answer arrived.',
  ETIMEDOUT: 'the connection timed out. It may be behind a firewall or VPN.',
  DEPTH_ZERO_SELF_SIGNED_CERT: CERTIFICATE,
  SELF_SIGNED_CERT_IN_CHAIN: CERTIFICATE,
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: CERTIFICATE,
  CERT_HAS_EXPIRED: 'its HTTPS certificate has expired.',
};

function describeFailure(error: unknown): string {
  // `fetch` reports a network failure as a general error and puts the real one in `cause`. A
  // refused connection thus carries ECONNREFUSED there and gets its sentence from `FAILURES`;
  // without a known code the cause's message is used, and the outer error's message comes last.
  const { cause } = error instanceof Error ? error : {};
  const code = cause instanceof Error && 'code' in cause ? String(cause.code) : '';
  return FAILURES[code] || (cause instanceof Error && cause.message.trim()) || messageOf(error);
}
