import { CANVAS_PREVIEW_SCHEME } from '#shared/canvas-preview';
import { APP_DOMAIN } from '#shared/page-address';
import { WORKSPACE_FILE_SCHEME } from '#shared/workspace-files';

import { desktop, type CommandSender } from '../../desktop/desktop';

/** Where the internal schemes are served: each at origins of its own, beside that of the pages. */
const WORKSPACE_FILES = `http://*.${WORKSPACE_FILE_SCHEME}.${APP_DOMAIN}`;
const CANVAS_PREVIEWS = `http://*.${CANVAS_PREVIEW_SCHEME}.${APP_DOMAIN}`;

/** What the pages of the application may load. Everything else goes through the command channel. */
const CSP = [
  "default-src 'self'",
  "script-src 'self'",
  // Components bring their styles inline.
  "style-src 'self' 'unsafe-inline'",
  // Icons of connectors, and diagrams that a service draws for documents.
  `img-src 'self' data: blob: ${WORKSPACE_FILES} https://*.vsassets.io https://mermaid.ink`,
  "font-src 'self' data:",
  `media-src 'self' ${WORKSPACE_FILES}`,
  `frame-src 'self' ${WORKSPACE_FILES} ${CANVAS_PREVIEWS}`,
  `child-src 'self' ${WORKSPACE_FILES} ${CANVAS_PREVIEWS}`,
  "connect-src 'self'",
  "object-src 'none'",
  "base-uri 'self'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');

/** Sets what all pages may load, use and go to. */
export function applySecurityPolicies(): void {
  const { pages } = desktop();
  pages.allow(['microphone']);
  pages.setNavigationRule(isLocalAppUrl);
  pages.setResponseHeaders((url, headers) => {
    headers.set('X-Content-Type-Options', 'nosniff');
    const { protocol } = new URL(url);
    // A preview brings a stricter policy of its own; a workspace file is not ours to judge.
    if (protocol === `${CANVAS_PREVIEW_SCHEME}:`) return;
    headers.delete('Content-Security-Policy');
    if (protocol !== `${WORKSPACE_FILE_SCHEME}:`) headers.set('Content-Security-Policy', CSP);
  });
}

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
