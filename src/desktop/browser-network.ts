/*
 * Answers proxy questions through a network object made for the browser's current session. It is
 * reused while that session lasts and replaced when another browser has started.
 */
import type { Browser } from './browser/browser';
import type { Session } from './browser/session';
import type { DesktopNetwork } from './desktop';
import type { HostContext } from './host-context';
import { createNetwork } from './system/system-proxy';

/** Asks whichever browser runs at the moment. `ready` resolves once one can run. */
export function createBrowserNetwork(
  context: HostContext,
  browser: Browser,
  ready: Promise<unknown>,
): DesktopNetwork {
  let asked: Session | undefined;
  let network: DesktopNetwork | undefined;
  return {
    async proxyFor(url) {
      await ready;
      // This also holds once the browser has ended: the session is undefined then, which drops the
      // old network and leads to the error below.
      if (asked !== browser.session) {
        asked = browser.session;
        network = asked && createNetwork(context, asked);
      }
      if (!network) throw new Error('The browser, which knows the proxy, does not run.');
      return network.proxyFor(url);
    },
  };
}
