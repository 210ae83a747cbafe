import { fetchWithValidatedRedirects } from '../../http/fetch-with-validated-redirects';
import { assertOAuthEndpoint } from '../../integrations/oauth/client-config';

const LABEL = 'Remote MCP endpoint';
const MAX_REDIRECTS = 3;

/** Servers in the user's own network are welcome. Those on this machine run as programs. */
export const validateRemoteMcpUrl = (address: string, label = LABEL): URL =>
  assertOAuthEndpoint(address, label);

/** All requests to remote servers, and to those that sign the user in to them, go through this. */
export async function secureMcpFetch(address: string | URL, init?: RequestInit): Promise<Response> {
  return fetchWithValidatedRedirects(validateRemoteMcpUrl(String(address)), init ?? {}, {
    label: LABEL,
    redirectLabel: 'Remote MCP redirect',
    protocols: ['https:'],
    maxRedirects: MAX_REDIRECTS,
    policy: { allowLoopback: false },
  });
}
