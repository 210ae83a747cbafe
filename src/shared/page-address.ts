/** Every address of the application lies under this host, which only its own browser can find. */
export const APP_DOMAIN = 'orvane.localhost';

/** Where the pages of the application live, the same at every start. */
export const APP_ORIGIN = `http://app.${APP_DOMAIN}`;

/** The splash, which the first window opens with. Its query names the theme and the mode. */
export const SPLASH_PATH = '/splash/';

/**
 * Turns an address of an internal scheme, such as "orvane-canvas://preview/1", into one that a page
 * can load. Each scheme has an origin of its own. Other addresses stay as they are.
 */
export function pageAddress(address: string): string {
  const [, scheme, host, rest = ''] = /^(orvane-[a-z-]+):\/\/([\w-]*)(.*)$/s.exec(address) ?? [];
  if (scheme === undefined) return address;
  const origin = `http://${host ? `${host}.` : ''}${scheme}.${APP_DOMAIN}`;
  return `${origin}${rest.startsWith('/') ? '' : '/'}${rest}`;
}

/** The reverse: what a request to a host asks of an internal scheme, or undefined when it asks none. */
export function schemeAddress(host: string, path: string): string | undefined {
  const [, name = '', scheme] =
    /^(?:([\w-]+)\.)?(orvane-[a-z-]+)\.orvane\.localhost$/.exec(host) ?? [];
  return scheme && `${scheme}://${name}${path}`;
}
