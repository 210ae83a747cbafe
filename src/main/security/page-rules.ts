import { desktop, type CommandSender } from '../../desktop/desktop';

/** Whether an address is a page of the application: its own, or the development server's. */
export function isLocalAppUrl(url: string): boolean {
  if (!URL.canParse(url)) return false;
  const { origin } = new URL(url);
  const developmentServer = process.env['ORVANE_DEV_SERVER'];
  return (
    origin === desktop().pages.origin ||
    (!!developmentServer && origin === new URL(developmentServer).origin)
  );
}

/** Whether a command comes from a page of the application. */
export function isTrustedIpcSender({ url }: CommandSender): boolean {
  return url !== undefined && isLocalAppUrl(url);
}
