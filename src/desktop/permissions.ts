import { APP_DOMAIN, APP_ORIGIN } from '#shared/page-address';

import type { Session } from './browser/session';
import type { LoopbackServer } from './pages/loopback-server';
import { HOST_ORIGIN } from './pages/host-documents';

const NAMES = { microphone: 'audioCapture' } as const;

/** What the scripts of the host itself use of the system. */
const OF_HOST = ['clipboardSanitizedWrite', 'notifications'];

/** Lets a browser that has just started load pages. */
export async function authorizeBrowser(
  browser: Session,
  { cookie }: LoopbackServer,
): Promise<void> {
  const rights = {
    domain: `.${APP_DOMAIN}`,
    path: '/',
    httpOnly: true,
    sameSite: 'Strict',
    // The last to go when a page sets more than the browser keeps.
    priority: 'High',
  } as const;
  // A file that was shown earlier may have left so many that ours would find no room.
  browser.tell('Storage.clearCookies', {});
  await browser.send('Storage.setCookies', { cookies: [{ ...cookie, ...rights }] });
}

/** Answers all questions for permission: pages get these devices, and nothing else. */
export function permitDevices(browser: Session, devices: readonly (keyof typeof NAMES)[]): void {
  browser.tell('Browser.grantPermissions', { permissions: [] });
  browser.tell('Browser.grantPermissions', { origin: HOST_ORIGIN, permissions: OF_HOST });
  const permissions = devices.map((device) => NAMES[device]);
  browser.tell('Browser.grantPermissions', { origin: APP_ORIGIN, permissions });
}
