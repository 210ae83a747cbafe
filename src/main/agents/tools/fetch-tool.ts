/*
 * Fetches an address for the agent, and treats the service that runs for the task apart from the
 * rest of the network. An address must parse and use http or https, and then either belong to that
 * service or have a host that is neither private nor local. Other pages go through the outbound
 * policy and lose their markup if they are HTML, while the own service is answered with status,
 * content type and body. Both ways have a time limit and share one size cap, and a failed request
 * becomes an observation.
 */
import { isPrivateOrLocalHost } from '#shared/network/hosts';
import { orvaneFetch } from '#node/network/outbound-fetch';
import { safeOutboundFetch } from '#node/network/safe-outbound-fetch';
import { withinTime } from '#node/within-time';
import { truncate } from '#shared/agent/texts';
import { messageOf } from '#shared/errors';
import { stripHtml } from '#shared/text/strip-html';

import { runService } from '../../workspaces/run/run-service';
import { logAgent } from '../log-agent';
import type { AgentTool } from '../tool';
import { MAX_OBSERVATION, observe } from './outcome';

const MAX_FETCH_BYTES = 500_000;
const FETCH_TIMEOUT_MS = 15_000;
const LOCAL_TIMEOUT_MS = 30_000;
const AGENT_FETCH_POLICY = { allowLoopback: false, allowPrivate: false };

/**
 * A parsed URL keeps the brackets around an IPv6 host, hence "[::1]".
 */
const OWN_HOSTS = ['localhost', '127.0.0.1', '[::1]', '::1'];
const SHOWN_BODY = /json|text|xml|html|javascript/i;

export const fetchUrlTool: AgentTool = async ({ context, action }) => {
  const { task, signal } = context;
  if (!action.url) return observe('fetch_url requires "url".');
  const url = URL.parse(action.url);
  if (!url) return observe(`fetch_url received an invalid URL: ${action.url}`);
  if (url.protocol === 'file:') {
    return observe('fetch_url does not allow file:// URLs for security reasons.');
  }
  if (!['http:', 'https:'].includes(url.protocol)) {
    return observe(`fetch_url only supports http:// and https:// URLs, got: ${url.protocol}`);
  }
  // Has to be known before the next check, which would refuse the own service for its local host.
  const isOwn = isOwnServiceUrl(url, task.id);
  if (!isOwn && isPrivateOrLocalHost(url.hostname)) {
    return observe(
      'fetch_url does not allow localhost, private-network, or link-local addresses — except a service you started yourself with run_command {"background": true}. Start the app that way first, then fetch its http://localhost:<port> address.',
    );
  }
  logAgent(context, 'tool', isOwn ? 'Checking running service' : 'Fetching URL', action.url);
  try {
    const text = await (isOwn ? fetchLocalService(url, signal) : fetchUrl(url, signal));
    return observe(truncate(text, MAX_OBSERVATION));
  } catch (error) {
    return observe(`fetch_url failed: ${messageOf(error)}`);
  }
};

/** Whether the address is that of the service which runs for the task. */
function isOwnServiceUrl(url: URL, taskId: string): boolean {
  const service = runService.status(taskId);
  const own = service?.url ? URL.parse(service.url) : null;
  const isUp = service?.status === 'starting' || service?.status === 'running';
  return OWN_HOSTS.includes(url.hostname) && isUp && own !== null && portOf(own) === portOf(url);
}

const portOf = ({ port, protocol }: URL): string => port || (protocol === 'https:' ? '443' : '80');

async function fetchUrl(url: URL, run: AbortSignal): Promise<string> {
  if (run.aborted) throw new Error('Cancelled before fetch');
  return withinTime(limitOf(FETCH_TIMEOUT_MS, run), async (signal) => {
    const response = await safeOutboundFetch(
      url,
      { headers: { 'User-Agent': 'Orvane-Agent/1.0' }, signal },
      { label: 'fetch_url', policy: AGENT_FETCH_POLICY },
    );
    if (!response.ok) {
      // The body is not wanted, and cancelling it lets go of the connection.
      await response.body?.cancel();
      return `HTTP ${response.status} ${response.statusText}`;
    }
    const text = await readStart(response);
    return /text\/html/i.test(response.headers.get('content-type') ?? '') ? stripHtml(text) : text;
  });
}

async function fetchLocalService(url: URL, run: AbortSignal): Promise<string> {
  return withinTime(limitOf(LOCAL_TIMEOUT_MS, run), async (signal) => {
    // A redirect is reported with its status and not followed, since its target has not passed the
    // checks on the address.
    const response = await orvaneFetch(url, { redirect: 'manual', signal });
    const type = response.headers.get('content-type');
    // Without a content type the body is taken for text.
    const isShown = !type || SHOWN_BODY.test(type);
    if (!isShown) await response.body?.cancel();
    const body = isShown ? await readStart(response) : `(${type} body, not shown)`;
    return [
      `HTTP ${response.status} ${response.statusText}`,
      `content-type: ${type ?? '(none)'}`,
      '',
      body || '(empty body)',
    ].join('\n');
  });
}

/** The time covers the answer's body too: some never end. */
const limitOf = (ms: number, signal: AbortSignal) => ({
  ms,
  timeoutMessage: `fetch_url timed out after ${ms}ms`,
  signal,
});

/**
 * Reads no more than the cap needs. Chunks of 300,000 and 400,000 bytes end the loop at 700,000,
 * and the cut leaves 500,000. An answer without a body gives "".
 */
async function readStart({ body }: Response): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of body ?? []) {
    chunks.push(chunk);
    size += chunk.length;
    // Leaving the loop cancels the rest.
    if (size >= MAX_FETCH_BYTES) break;
  }
  return Buffer.concat(chunks).subarray(0, MAX_FETCH_BYTES).toString();
}
