import { desktop } from '../../desktop/desktop';
import { createLogger } from '../core/logger';

const logger = createLogger('window');

const TRUSTED_SCHEMES = ['https:', 'http:', 'mailto:'];

/** Opens a link outside the application, in the program that the system has for it. */
export function openTrustedExternalUrl(url: string): void {
  if (!URL.canParse(url)) {
    logger.warn('Blocked malformed external URL', { url });
  } else if (!TRUSTED_SCHEMES.includes(new URL(url).protocol)) {
    logger.warn('Blocked external URL with unsupported protocol', { url });
  } else {
    desktop()
      .system.openAddress(url)
      .catch((error: unknown) => logger.warn('Could not open an external URL', { url, error }));
  }
}
