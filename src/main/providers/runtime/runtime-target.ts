import { DEFAULT_OLLAMA_BASE_URL } from '#shared/ai/provider-defaults';
import type { StoredProvider } from '#shared/records/provider';

import { providerRepo } from '../../database/repos/provider-repo';
import { isLocalHost, normalizeDaemonUrl } from './runtime-address';
import type { RuntimeHeaders } from './runtime-request';

const LONGEST_HEADER_NAME = 128;

/** Where a runtime answers that no agent names: where its own setting puts it, if there is one. */
export const getDefaultBaseUrl = (): string =>
  normalizeDaemonUrl(process.env['OLLAMA_HOST']) ?? DEFAULT_OLLAMA_BASE_URL;

/** The address of the runtime that the user's agents call. */
export function getTargetBaseUrl(): string {
  const agents = localAgents();
  const agent = agents.find(({ active }) => active) ?? agents[0];
  return agent?.baseUrl || getDefaultBaseUrl();
}

/** The address on which a runtime answers that is started here. It gets our environment. */
export function getLocalDaemonBaseUrl(): string {
  const configured = normalizeDaemonUrl(process.env['OLLAMA_HOST']);
  if (configured) return configured;
  const target = getTargetBaseUrl();
  return isLocalHost(target) ? target : DEFAULT_OLLAMA_BASE_URL;
}

/**
 * What the agent of an address sends with its calls. The headers of the default agent may hold its
 * key, so they serve other addresses of the same server only.
 */
export function getTargetHeaders(baseUrl: string): RuntimeHeaders {
  const agents = localAgents();
  const agent =
    agents.find((each) => each.baseUrl === baseUrl) ??
    agents.find((each) => each.active && isSameServer(each.baseUrl, baseUrl));
  const headers = (agent?.extraHeaders ?? []).filter(
    ({ key }) => key.length <= LONGEST_HEADER_NAME,
  );
  return Object.fromEntries(headers.map(({ key, value }) => [key, value]));
}

function isSameServer(one: string, other: string): boolean {
  const origin = URL.parse(one)?.origin;
  return origin !== undefined && origin === URL.parse(other)?.origin;
}

function localAgents(): StoredProvider[] {
  return providerRepo.list().filter(({ providerName }) => providerName === 'OLLAMA');
}
