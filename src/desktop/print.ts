import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import type { Browser } from './browser/browser';
import type { HostContext } from './host-context';
import type { HostDocuments } from './pages/host-documents';

/**
 * Styles and pictures may come from anywhere, but nothing runs, also not in frames, and nothing
 * leads to another page.
 */
const POLICY =
  "default-src * data: blob:; style-src * data: 'unsafe-inline'; script-src 'none'; sandbox";

/** Prints without the pictures that have not come by then. */
const LOADING_LIMIT_MS = 20_000;

/** Longer texts would take minutes with the tags that screen readers use. */
const MOST_TAGGED_CHARS = 300_000;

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
      const patience = delay(LOADING_LIMIT_MS, undefined, { ref: false });
      await Promise.race([loaded, session.ended, patience]);
      session.tell('Page.stopLoading', {});
      const { data } = await session.send('Page.printToPDF', {
        landscape,
        printBackground: true,
        preferCSSPageSize: true,
        generateTaggedPDF: html.length <= MOST_TAGGED_CHARS,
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
