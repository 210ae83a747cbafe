import { assertSafeResolvedDestination, type DestinationPolicy } from './destination-guard';
import { explainFailure } from './network-failure';
import { outboundFetch, sendableHeaders, type OutboundOptions } from './outbound-fetch';

export interface SafeOutboundOptions extends OutboundOptions {
  /** Names the request in every message: "Token URL". */
  readonly label: string;
  /** Names it once it was redirected; the label followed by " redirect" when absent. */
  readonly redirectLabel?: string;
  readonly policy?: DestinationPolicy;
  /** The schemes that every hop may use, each with its colon. */
  readonly protocols?: readonly string[];
  /** 0 follows none. */
  readonly maxRedirects?: number;
  /** Sends a hop in place of `outboundFetch`. */
  readonly fetchImpl?: (url: URL, init: RequestInit) => Promise<Response>;
  /** Runs before each hop is sent, the first being 0. A failure ends the request. */
  readonly beforeHop?: (url: URL, hop: number) => void | Promise<void>;
  /** Names further headers that must not reach another origin. */
  readonly isSensitiveHeader?: (name: string) => boolean;
}

const REDIRECT_STATUSES: readonly number[] = [301, 302, 303, 307, 308];
const DEFAULT_MAX_REDIRECTS = 5;
const WEB_PROTOCOLS = ['http:', 'https:'];

const CREDENTIAL_HEADER = /^(?:authorization|proxy-authorization|cookie)$/i;
const CREDENTIAL_LIKE_HEADER = /api.?key|token|secret|credential|password|bearer/i;

/**
 * Sends a request to an address that came from outside. Each hop, redirects included, is checked
 * before anything is sent to it, and credentials never follow a redirect to another origin.
 */
export async function safeOutboundFetch(
  input: string | URL,
  init: RequestInit,
  options: SafeOutboundOptions,
): Promise<Response> {
  const { label, redirectLabel = `${label} redirect`, beforeHop } = options;
  const send = options.fetchImpl ?? ((to, request) => outboundFetch(to, request, options));
  const maxRedirects = Math.max(0, Math.floor(options.maxRedirects ?? DEFAULT_MAX_REDIRECTS));

  let url = URL.parse(String(input));
  if (!url) throw new Error(`${label} is not a valid absolute URL: ${input}`);
  let request = await repeatable(init);

  for (let hop = 0; ; hop++) {
    const hopLabel = hop === 0 ? label : redirectLabel;
    await assertAllowed(url, hopLabel, options);
    await beforeHop?.(url, hop);
    throwIfAborted(request.signal);
    const response = await send(url, request).catch(explainFailure(hopLabel, url));

    const location = response.headers.get('location');
    if (!REDIRECT_STATUSES.includes(response.status) || location === null) return response;
    // Nobody reads the body of a redirect, and it holds its connection until it is cancelled.
    await response.body?.cancel().catch(() => {});

    const target = URL.parse(location, url.href);
    if (!target) {
      const shown = location.slice(0, 200);
      throw new Error(
        `${label} answered HTTP ${response.status} with an invalid redirect location: ${shown}`,
      );
    }
    if (hop >= maxRedirects) {
      throw new Error(
        maxRedirects === 0
          ? `${label} answered with a redirect (HTTP ${response.status} to ${target.origin}), ` +
              'which this request does not follow. Configure the final address directly.'
          : `${label} exceeded the ${maxRedirects}-redirect limit. Configure the final address directly.`,
      );
    }
    request = redirected(request, response.status);
    if (target.origin !== url.origin) dropCredentials(request.headers, options.isSensitiveHeader);
    url = target;
  }
}

interface RepeatableRequest extends RequestInit {
  readonly headers: Headers;
}

/** A request that can be sent again: a body that can be read only once is read here. */
async function repeatable(init: RequestInit): Promise<RepeatableRequest> {
  const { body } = init;
  const once = typeof body === 'object' && body !== null && Symbol.asyncIterator in body;
  return {
    ...init,
    ...(once && { body: await new Response(body).bytes() }),
    headers: sendableHeaders(init.headers),
    redirect: 'manual',
  };
}

async function assertAllowed(
  url: URL,
  label: string,
  { protocols = WEB_PROTOCOLS, policy }: SafeOutboundOptions,
): Promise<void> {
  if (!protocols.includes(url.protocol)) {
    const allowed = protocols.map(schemeName).join(' or ');
    throw new Error(`${label} must use ${allowed}, got ${schemeName(url.protocol)}.`);
  }
  if (url.username || url.password) {
    // The HTTP client would refuse it too, but with the password in its message.
    throw new Error(`${label} may not contain a user name or password. Send them in a header.`);
  }
  await assertSafeResolvedDestination(url, label, policy);
}

function schemeName(protocol: string): string {
  return protocol.replace(/:$/, '');
}

function throwIfAborted(signal: AbortSignal | null | undefined): void {
  if (!signal?.aborted) return;
  if (signal.reason instanceof Error) throw signal.reason;
  throw new DOMException('The request was cancelled.', 'AbortError');
}

/** The next request after a redirect. Some redirects turn a form that was sent into a page to read. */
function redirected(request: RepeatableRequest, status: number): RepeatableRequest {
  const headers = new Headers(request.headers);
  const posted = request.method?.toUpperCase() === 'POST';
  const becomesGet = status === 303 || (posted && (status === 301 || status === 302));
  if (!becomesGet) return { ...request, headers };
  headers.delete('content-type');
  headers.delete('content-length');
  return { ...request, headers, method: 'GET', body: null };
}

function dropCredentials(
  headers: Headers,
  isSensitiveHeader: (name: string) => boolean = () => false,
): void {
  const secret = [...headers.keys()].filter(
    (name) =>
      CREDENTIAL_HEADER.test(name) || CREDENTIAL_LIKE_HEADER.test(name) || isSensitiveHeader(name),
  );
  for (const name of secret) headers.delete(name);
}
