import { mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import type { Browser } from './browser/browser';
import type { BrowserPage } from './browser/browser-page';
import type { HostContext } from './host-context';
import type { HostDocuments } from './pages/host-documents';

/** Nothing runs, also not in frames, and nothing leads to another page. */
const STILL = "script-src 'none'; sandbox";
/** Styles and pictures may come from anywhere. */
const OPEN_POLICY = `default-src * data: blob:; style-src * data: 'unsafe-inline'; ${STILL}`;
const CLOSED_POLICY = `default-src data:; style-src 'unsafe-inline'; ${STILL}`;

/** What has not come by then is left out. */
const LOADING_LIMIT_MS = 20_000;

/** Longer texts would take minutes with the tags that screen readers use. */
const MOST_TAGGED_CHARS = 300_000;

/**
 * Prints in a browser of its own: one that draws windows on the screen cannot print to a file.
 * `createBrowser` makes one that keeps its data in the folder and draws nothing; `place` is where such
 * folders come and go.
 */
export function createPrinter(
  createBrowser: (dataFolder: string) => Browser,
  documents: HostDocuments,
  place: string,
): HostContext['print'] {
  return async (html, { landscape = false } = {}) => {
    const folder = await mkdtemp(join(place, 'orvane-print-'));
    const browser = createBrowser(folder);
    const ended = new Promise<string>((resolve) => browser.onEnded(resolve));
    try {
      const page = await browser.openPage({ width: 800, height: 600 });
      page.session.tell('Emulation.setScriptExecutionDisabled', { value: true });
      page.session.tell('Page.enable', {});
      const isWhole = await show(page, documents, html, OPEN_POLICY);
      // A style sheet that never comes keeps back all the text below it.
      if (!isWhole) await show(page, documents, html, CLOSED_POLICY);
      const { data } = await page.session.send('Page.printToPDF', {
        landscape,
        printBackground: true,
        preferCSSPageSize: true,
        generateTaggedPDF: html.length <= MOST_TAGGED_CHARS,
      });
      return Buffer.from(data, 'base64');
    } finally {
      if (browser.session) {
        browser.session.tell('Browser.close', {});
        await ended;
      }
      await rm(folder, { recursive: true, force: true });
    }
  };
}

/** Loads a document for as long as that may take, and tells whether all of its text is there. */
async function show(
  { session, navigate }: BrowserPage,
  documents: HostDocuments,
  html: string,
  policy: string,
): Promise<boolean> {
  const document = documents.add(html, policy);
  let isWhole = false;
  const loaded = new Promise<void>((resolve) =>
    session.on('Page.frameNavigated', ({ frame: { url } }) => {
      // Before, the browser may still load the page that it began with.
      if (url !== document.address) return;
      session.on('Page.domContentEventFired', () => (isWhole = true));
      session.on('Page.loadEventFired', () => resolve());
    }),
  );
  try {
    await navigate(document.address);
    const patience = delay(LOADING_LIMIT_MS, undefined, { ref: false });
    await Promise.race([loaded, session.ended, patience]);
  } finally {
    document.remove();
  }
  const wasWhole = isWhole;
  session.tell('Page.stopLoading', {});
  return wasWhole;
}
