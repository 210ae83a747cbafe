import { orvaneFetch } from '#node/network/outbound-fetch';
import { isRecord, parseJson, plainText } from '#shared/workflow/json-value';

import { readResponseTextCapped } from '../../http/read-response';

/** The service refuses clients that look like a browser. */
export const TUNNEL_CLIENT = 'orvane-desktop-tunnel-client';

const MOST_BYTES = 64 * 1024;
const MOST_CONNECTIONS = 10;
const EXCERPT_LENGTH = 160;

/** What the tunnel service says about a new tunnel. */
export interface TunnelInfo {
  readonly url: string;
  readonly remoteHost: string;
  readonly remotePort: number;
  readonly maxConnections: number;
  /** What a connection has to begin with, where several tunnels share one port. */
  readonly greeting: string;
}

/** Asks the service for a tunnel: at this subdomain, or at any. Fails with a sentence for the user. */
export async function requestTunnelInfo(
  origin: string,
  subdomain: string | undefined,
  signal: AbortSignal,
): Promise<TunnelInfo> {
  const response = await orvaneFetch(
    `${origin}/${subdomain ? encodeURIComponent(subdomain) : '?new'}`,
    { headers: { accept: 'application/json', 'user-agent': TUNNEL_CLIENT }, signal },
  );
  const { text } = await readResponseTextCapped(response, MOST_BYTES, { onOverflow: 'truncate' });
  const answer = parseJson(text);
  if (!isRecord(answer)) throw new Error(describeUnusableHandshake(response, text));
  if (!response.ok) {
    throw new Error(
      plainText(answer['message']) || `The tunnel service returned HTTP ${response.status}`,
    );
  }
  const { url, port, id, sharedTunnel } = answer;
  const isPort = Number.isInteger(port) && Number(port) >= 1 && Number(port) <= 65_535;
  if (typeof url !== 'string' || !url.startsWith('https://') || !isPort) {
    throw new Error('The tunnel service returned invalid tunnel connection details.');
  }
  if (sharedTunnel === true && !id) {
    throw new Error(
      'The tunnel service uses a shared relay port but did not identify this tunnel.',
    );
  }
  return {
    url,
    // Never a host that the answer names.
    remoteHost: new URL(origin).hostname,
    remotePort: Number(port),
    maxConnections: connectionsOf(answer['max_conn_count'] ?? answer['maxConnCount']),
    greeting: sharedTunnel === true ? `${plainText(id)}\n` : '',
  };
}

function connectionsOf(stated: unknown): number {
  const count = Number(stated ?? 1);
  return Number.isInteger(count) ? Math.min(Math.max(count, 1), MOST_CONNECTIONS) : 1;
}

/** Says who answered in place of the service, and with what. */
function describeUnusableHandshake({ ok, status, headers }: Response, text: string): string {
  const type = headers.get('content-type')?.split(';')[0]?.trim() || 'no content type';
  const excerpt = text
    .replace(/<[^<>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, EXCERPT_LENGTH);
  const cause =
    ok || /^text\/html/i.test(type)
      ? 'Something on this network answered instead of the tunnel service — a proxy, firewall or sign-in portal.'
      : `The tunnel service returned HTTP ${status} and no tunnel details.`;
  const quoted = excerpt && `: "${excerpt}"`;
  return `${cause} It replied with ${type}${quoted}. Orvane Managed Relay does not depend on this and is the reliable alternative.`;
}
