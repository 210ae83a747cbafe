/** Why a request got no answer. */
export interface NetworkFailure {
  readonly code: (typeof FAILURES)[number]['code'] | 'unknown';
  /** A clause for the user, to follow a dash in the caller's sentence. */
  readonly reason: string;
  /** The error with its causes, for the log. */
  readonly detail: string;
}

/**
 * The first row that has one of its marks in the error says what happened. A proxy that refuses
 * leaves an aborted request behind, so it is looked for before the time-outs.
 */
const FAILURES = [
  {
    code: 'proxy',
    marks: [
      'ERR_PROXY',
      'ERR_TUNNEL_CONNECTION_FAILED',
      'ERR_MANDATORY_PROXY_CONFIGURATION_FAILED',
      'ERR_PROXY_AUTH_UNSUPPORTED',
      'Proxy response (',
      'Proxy Authentication Required',
    ],
    reason:
      "this network's proxy refused the connection — check the proxy settings or sign in to it again",
  },
  {
    code: 'timeout',
    marks: [
      'TimeoutError',
      'ETIMEDOUT',
      'ERR_TIMED_OUT',
      'ERR_CONNECTION_TIMED_OUT',
      'AbortError',
      'aborted',
    ],
    reason: 'the server did not answer in time',
  },
  {
    code: 'certificate',
    marks: [
      'ERR_CERT',
      'ERR_SSL',
      'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
      'UNABLE_TO_GET_ISSUER_CERT',
      'SELF_SIGNED_CERT',
      'DEPTH_ZERO_SELF_SIGNED_CERT',
      'CERT_HAS_EXPIRED',
      'ERR_TLS',
    ],
    reason:
      'the HTTPS certificate was rejected — a VPN or security appliance is likely inspecting ' +
      'traffic and its root certificate is not trusted here',
  },
  {
    code: 'dns',
    marks: ['ERR_NAME_NOT_RESOLVED', 'ENOTFOUND', 'EAI_AGAIN', 'ERR_NAME_RESOLUTION_FAILED'],
    reason: 'the address could not be resolved (DNS) — check your network or VPN',
  },
  {
    code: 'offline',
    marks: ['ERR_INTERNET_DISCONNECTED', 'ERR_NETWORK_CHANGED', 'ENETUNREACH', 'EHOSTUNREACH'],
    reason: 'this machine is not connected to the network',
  },
  {
    code: 'refused',
    marks: [
      'ERR_CONNECTION_REFUSED',
      'ERR_CONNECTION_RESET',
      'ERR_CONNECTION_CLOSED',
      'ERR_EMPTY_RESPONSE',
      'ECONNREFUSED',
      'ECONNRESET',
      'EPIPE',
      'UND_ERR_SOCKET',
    ],
    reason: 'the connection was refused or dropped — a firewall may be blocking it',
  },
  {
    code: 'redirect',
    marks: [
      'ERR_UNSAFE_REDIRECT',
      'ERR_TOO_MANY_REDIRECTS',
      'unexpected redirect',
      'redirect count exceeded',
      'redirect policy',
      'Attempted to redirect',
      'ERR_HTTP_RESPONSE_CODE_FAILURE',
    ],
    reason: 'the server answered with a redirect this request does not follow',
  },
] as const;

const CHAIN_LIMIT = 5;

/** Names, messages and codes of an error and of what caused it. */
export function errorChain(error: unknown): string {
  const pieces: unknown[] = [];
  let link = error;
  for (let depth = 0; depth < CHAIN_LIMIT && link != null; depth++) {
    if (!(link instanceof Error)) {
      pieces.push(link);
      break;
    }
    pieces.push(link.name, link.message, 'code' in link ? link.code : undefined);
    link = link.cause;
  }
  return pieces
    .map((piece) => String(piece ?? ''))
    .filter(Boolean)
    .join(' | ');
}

/** Tells what kept a request from its answer. Never fails. */
export function describeNetworkFailure(error: unknown): NetworkFailure {
  const detail = errorChain(error) || String(error);
  const text = detail.toLowerCase();
  const failure = FAILURES.find(({ marks }) =>
    marks.some((mark) => text.includes(mark.toLowerCase())),
  );
  return {
    code: failure?.code ?? 'unknown',
    reason: failure?.reason ?? 'the connection failed',
    detail,
  };
}

/**
 * Passes on the failure of a request. One that nobody answered, which the platform reports like a
 * programming fault, becomes a sentence for the user that begins with `what`.
 */
export function explainFailure(what: string, url: string | URL): (error: unknown) => never {
  return (error) => {
    if (!(error instanceof TypeError && error.message === 'fetch failed')) throw error;
    const { reason } = describeNetworkFailure(error);
    throw new Error(`${what} could not be reached at ${new URL(url).origin} — ${reason}.`, {
      cause: error.cause,
    });
  };
}
