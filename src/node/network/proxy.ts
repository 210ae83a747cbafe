/** The variables that name a proxy, in the order in which they count. */
const PROXY_VARS = ['HTTPS_PROXY', 'https_proxy', 'HTTP_PROXY', 'http_proxy'] as const;
type ProxyVariable = (typeof PROXY_VARS)[number];

/** Hosts that never go through a proxy. */
const LOCAL_BYPASS = ['localhost', '127.0.0.1', '::1'];

/** The proxy that the environment names, or null for direct connections. */
export function configuredProxy(): string | null {
  return firstNamed(PROXY_VARS);
}

/**
 * The proxies for plain and for encrypted requests, empty for none. One that is named for the other
 * kind only serves both.
 */
export function proxiesByScheme(): { httpProxy: string; httpsProxy: string } {
  const httpProxy = firstNamed(['HTTP_PROXY', 'http_proxy', 'HTTPS_PROXY', 'https_proxy']);
  return {
    httpProxy: withScheme(httpProxy ?? ''),
    httpsProxy: withScheme(configuredProxy() ?? ''),
  };
}

function firstNamed(names: readonly ProxyVariable[]): string | null {
  return names.map((name) => process.env[name]?.trim()).find(Boolean) ?? null;
}

/** Many environments name a proxy by its host and port alone. */
function withScheme(proxy: string): string {
  return proxy === '' || proxy.includes('://') ? proxy : `http://${proxy}`;
}

/** Makes this process and all that it starts use a proxy. */
export function useProxy(url: string): void {
  for (const name of PROXY_VARS) process.env[name] = url;
}

/** Lets loopback addresses go past every proxy, beside the hosts that do so already. */
export function ensureLocalBypass(): void {
  const current = process.env['NO_PROXY'] ?? process.env['no_proxy'] ?? '';
  const hosts = current.split(',').map((host) => host.trim());
  const bypass = [...new Set([...hosts.filter(Boolean), ...LOCAL_BYPASS])].join(',');
  process.env['NO_PROXY'] = bypass;
  process.env['no_proxy'] = bypass;
}

/** A proxy as logs may show it: without user name and password. */
export function describeProxy(proxy: string): string {
  return proxy.replace(/^([a-z][a-z\d+.-]*:\/\/)?.*@/i, '$1');
}
