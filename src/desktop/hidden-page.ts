/*
 * Opens the unseen page when the first script arrives and shares its promise with later calls. An
 * opening that fails or a session that ends clears the promise, so the next script opens a new
 * page.
 */
import type { Browser } from './browser/browser';
import type { BrowserPage } from './browser/browser-page';
import type { HostContext } from './host-context';
import type { HostDocuments } from './pages/host-documents';

/** Runs scripts in one page that nobody sees, as if it had the focus. */
export function createHiddenPage(
  browser: Browser,
  documents: HostDocuments,
): HostContext['runHidden'] {
  let page: Promise<BrowserPage> | undefined;

  async function open(): Promise<BrowserPage> {
    const opened = await browser.openHiddenPage();
    const { session } = opened;
    void session.ended.then(() => (page = undefined));
    session.on('Inspector.targetCrashed', opened.close);
    session.tell('Inspector.enable', {});
    session.tell('Emulation.setFocusEmulationEnabled', { enabled: true });
    const { address, remove } = documents.add('<!doctype html>', 'default-src *');
    await opened.navigate(address);
    // The page has loaded its document by now, so the address no longer needs to answer.
    remove();
    return opened;
  }

  return async (script) => {
    page ??= open();
    page.catch(() => (page = undefined));
    return (await page).run(script);
  };
}
