export const DEFAULT_OLLAMA_PORT = 11434;
/** What a runtime is told to listen on everywhere. It is asked on this machine. */
export const WILDCARD_HOSTS = ['0.0.0.0', '::', '*'];
const LOCAL_HOSTNAMES = ['localhost', '127.0.0.1', '::1'];

const hostOf = (url: URL): string => url.hostname.replace(/^\[|\]$/g, '').toLowerCase();

/** Whether the address is on this machine. */
export function isLocalHost(baseUrl: string): boolean {
  const url = URL.parse(baseUrl);
  return url !== null && LOCAL_HOSTNAMES.includes(hostOf(url));
}

/** Reads an address as the runtime's own setting `OLLAMA_HOST` gives it: "0.0.0.0", ":11500". */
export function normalizeDaemonUrl(raw: string | undefined): string | undefined {
  const value = raw?.trim();
  if (!value) return undefined;
  const url = URL.parse(/^https?:\/\//i.test(value) ? value : `http://${authorityOf(value)}`);
  if (!url?.hostname) return undefined;
  const host = hostOf(url);
  const name = WILDCARD_HOSTS.includes(host) ? '127.0.0.1' : host;
  const shown = name.includes(':') ? `[${name}]` : name;
  return `${url.protocol}//${shown}:${url.port || DEFAULT_OLLAMA_PORT}`;
}

function authorityOf(value: string): string {
  if (value.startsWith(':')) return `127.0.0.1${value}`;
  return /^\d+$/.test(value) ? `127.0.0.1:${value}` : value;
}

/** "localhost" may lead to an address on which the runtime does not listen. */
export function healthProbeUrls(baseUrl: string): string[] {
  const address = withoutSlashes(baseUrl);
  const url = URL.parse(address);
  if (url?.hostname !== 'localhost') return [address];
  url.hostname = '127.0.0.1';
  return [withoutSlashes(url.href), address];
}

export const withoutSlashes = (baseUrl: string): string => baseUrl.replace(/\/+$/, '');
