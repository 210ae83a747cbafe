import { isLoopbackHost } from '#shared/network/hosts';

import { desktop } from '../../desktop/desktop';
import { WEB_ADDRESS } from '../network/cloud-address';

/** Their subdomains count too. */
const TRUSTED_HOSTS = ['orvane.app', URL.parse(WEB_ADDRESS)?.hostname].join();

/** Whether an installer, or the news of one, may come from there. */
export function isTrustedHttpsHost(address: string): boolean {
  const url = URL.parse(address);
  const trusted = (process.env['ORVANE_TRUSTED_DOWNLOAD_HOSTS'] || TRUSTED_HOSTS)
    .split(',')
    .map((host) => host.trim().toLowerCase())
    .filter(Boolean);
  return (
    url?.protocol === 'https:' &&
    trusted.some((host) => url.hostname === host || url.hostname.endsWith(`.${host}`))
  );
}

/** Has the browser load an installer. Fails for one that may be anybody's. */
export async function openTrustedExternalUrl(address: string): Promise<void> {
  const url = new URL(address);
  const isLocal = url.protocol === 'http:' && isLoopbackHost(url.hostname);
  if (!isLocal && !isTrustedHttpsHost(address)) {
    throw new Error('Update download URL is not trusted.');
  }
  await desktop().system.openAddress(url.href);
}
