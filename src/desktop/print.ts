import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Browser } from './browser/browser';
import type { HostContext } from './host-context';
import type { HostDocuments } from './pages/host-documents';

/** Styles and pictures may come from anywhere, but nothing runs. */
const POLICY = "default-src * data: blob:; style-src * data: 'unsafe-inline'; script-src 'none'";

/**
 * Prints in a browser of its own: one that draws windows on the screen cannot print to a file.
 * `createBrowser` makes one that keeps its data in the folder and draws nothing.
 */
export function createPrinter(
  createBrowser: (dataFolder: string) => Browser,
  documents: HostDocuments,
): HostContext['print'] {
  return async (html, { landscape = false } = {}) => {
    const folder = await mkdtemp(join(tmpdir(), 'orvane-print-'));
    const browser = createBrowser(folder);
    const ended = new Promise<string>((resolve) => browser.onEnded(resolve));
    const document = documents.add(html, POLICY);
    try {
      const { session, navigate } = await browser.openPage({ width: 800, height: 600 });
      const loaded = new Promise<void>((resolve) =>
        session.on('Page.frameNavigated', ({ frame: { url } }) => {
          // Before, the browser may still load the page that it began with.
          if (url === document.address) session.on('Page.loadEventFired', () => resolve());
        }),
      );
      session.tell('Emulation.setScriptExecutionDisabled', { value: true });
      session.tell('Page.enable', {});
      await navigate(document.address);
      await Promise.race([loaded, session.ended]);
      const { data } = await session.send('Page.printToPDF', {
        landscape,
        printBackground: true,
        preferCSSPageSize: true,
      });
      return Buffer.from(data, 'base64');
    } finally {
      document.remove();
      if (browser.session) {
        browser.session.tell('Browser.close', {});
        await ended;
      }
      await rm(folder, { recursive: true, force: true });
    }
  };
}
