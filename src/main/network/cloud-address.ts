import { isLoopbackHost } from '#shared/network/hosts';

/** Where the cloud service is. */
export const CLOUD_ADDRESS = process.env['ORVANE_API_BASE_URL'] || 'https://api.orvane.app';

/** Orvane's own web site. */
export const WEB_ADDRESS = process.env['ORVANE_WEB_BASE_URL'] || 'https://orvane.app';

/** An address of the cloud service for what nobody may read on its way there. */
export function privateCloudAddress(path: string): URL {
  const url = new URL(CLOUD_ADDRESS.replace(/\/+$/, '') + path);
  if (url.protocol === 'https:' || (url.protocol === 'http:' && isLoopbackHost(url.hostname))) {
    return url;
  }
  throw new Error(
    `Orvane signs in over HTTPS only, and its cloud service is set to ${url.origin}. Correct ORVANE_API_BASE_URL.`,
  );
}
