import type { BrowserPage } from '../browser/browser-page';
import type { Pages } from '../pages/page-rules';

/**
 * Stops a page that goes, by itself, where the rules do not let it. `isOurDoing` tells the addresses
 * that the main process sent it to.
 */
export function guardNavigation(
  { id, session }: BrowserPage,
  pages: Pages,
  isOurDoing: (url: string) => boolean,
): void {
  session.on('Fetch.requestPaused', ({ requestId, frameId, request: { url } }) => {
    // What frames may show is up to the content policy.
    if (frameId !== id || isOurDoing(url) || pages.mayNavigate(url)) {
      session.tell('Fetch.continueRequest', { requestId });
    } else {
      session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      pages.reportExternalLink(url);
    }
  });
  session.keep(() => session.tell('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }));
}
