import type { BrowserPage } from '../browser/browser-page';
import type { Pages } from '../pages/page-rules';
import type { PageScript } from './page-script';

const MAY_OPEN = /^(about:blank|blob:)/;

/**
 * Decides about a window that a page or the browser itself has opened. Empty and generated ones of a page may stay, without
 * a way to the main process; any other address belongs outside of the application.
 */
export function guardPopup(page: BrowserPage, pages: Pages, pageScript: PageScript): void {
  if (!page.hasOpener) return page.close(); // A key or a menu of the browser has opened it.
  const { id, session, close } = page;
  const refuse = (url: string) => {
    close();
    if (/^https?:/.test(url)) pages.reportExternalLink(url);
  };
  session.on('Fetch.requestPaused', ({ requestId, frameId, request: { url } }) => {
    if (frameId !== id) return session.tell('Fetch.continueRequest', { requestId });
    session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    refuse(url);
  });
  session.on('Page.frameNavigated', ({ frame: { parentId, url } }) => {
    if (parentId === undefined && !MAY_OPEN.test(url)) refuse(url);
  });
  session.tell('Page.enable', {});
  session.tell('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
  page.setStartScript(pageScript({ title: 'Orvane', look: {}, origin: '' }));
}
