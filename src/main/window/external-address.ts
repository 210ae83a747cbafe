import { desktop } from '../../desktop/desktop';
import { createLogger } from '../core/logger';

const logger = createLogger('window');

const TRUSTED_SCHEMES = ['https:', 'http:', 'mailto:'];

/**
 * Opens a link outside the application, in the program that the system has for it. Answers whether
 * there was one.
 */
export async function openTrustedExternalUrl(url: string): Promise<boolean> {
  if (!URL.canParse(url)) {
    logger.warn('Blocked malformed external URL', { url });
    return false;
  }
  if (!TRUSTED_SCHEMES.includes(new URL(url).protocol)) {
    logger.warn('Blocked external URL with unsupported protocol', { url });
    return false;
  }
  try {
    await desktop().system.openAddress(url);
    return true;
  } catch {
    // The rest of the address may sign somebody in.
    const { protocol, host } = new URL(url);
    logger.warn('Could not open an external URL', { protocol, host });
    return false;
  }
}
