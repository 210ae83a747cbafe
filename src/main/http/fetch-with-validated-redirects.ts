import { safeOutboundFetch, type SafeOutboundOptions } from '#node/network/safe-outbound-fetch';

import { policyService } from '../policy/policy-service';

interface ValidatedOptions extends Omit<SafeOutboundOptions, 'beforeHop'> {
  /** Whose request it is, for the record of the policy's decisions. */
  readonly owner?: { readonly taskId: string; readonly workflowId: string };
  /** The origins that were allowed before: with the same set, each is asked about once. */
  readonly allowedOrigins?: Set<string>;
}

/** Sends a request wherever the user's governance policy lets it go, redirects included. */
export function fetchWithValidatedRedirects(
  url: URL,
  init: RequestInit,
  { owner, allowedOrigins = new Set(), ...options }: ValidatedOptions,
): Promise<Response> {
  const method = (init.method ?? 'GET').toUpperCase();
  return safeOutboundFetch(url, init, {
    ...options,
    beforeHop({ origin, hostname: host }) {
      if (allowedOrigins.has(origin)) return;
      policyService.assert({ action: 'network.request', context: { host, method, ...owner } });
      allowedOrigins.add(origin);
    },
  });
}
