import { NonRetryableError } from '#shared/errors';

/** A connector's credentials are for its own address, whatever an endpoint or a step asks for. */

/** The address of an endpoint, which may be whole or below the base address. */
export function joinUrl(baseUrl: string, pathOrUrl: string): string {
  if (/^https?:\/\//i.test(pathOrUrl)) return pathOrUrl;
  const slash = pathOrUrl.startsWith('/') ? '' : '/';
  return `${baseUrl.replace(/\/+$/, '')}${slash}${pathOrUrl}`;
}

/** Fails for an address elsewhere. A base address that is empty or none refuses nothing. */
export function assertSameOriginAsBase(baseUrl: string, url: URL, label: string): void {
  const base = URL.parse(baseUrl.trim());
  if (!base || base.origin === url.origin) return;
  throw new NonRetryableError(
    `${label} points at ${url.origin}, outside this connector's base URL (${base.origin}). Its credentials and headers are only sent to the base URL's own address. Change the endpoint to a path on ${base.origin}, or create a separate connector for ${url.origin}.`,
  );
}

export function resolveConnectorRequestUrl(baseUrl: string, pathOrUrl: string, label: string): URL {
  const url = new URL(joinUrl(baseUrl, pathOrUrl));
  assertSameOriginAsBase(baseUrl, url, label);
  return url;
}
