/*
 * Asks the browser for the path of a file that a page holds, and hands it to the page as an event.
 */
import { FILE_PLACE_EVENT, FILES_IN_QUESTION, type FilePlace } from '#shared/bridge-messages';

import type { BrowserPage } from '../browser/browser-page';

/** Tells a page where one of its files lies. Never fails: the page may have gone meanwhile. */
export async function tellFilePlace(page: BrowserPage, file: number): Promise<void> {
  // A failed read becomes an empty path, so the event is still sent.
  const path = await readPath(page, file).catch(() => '');
  const detail: FilePlace = { file, path };
  const event = `new CustomEvent('${FILE_PLACE_EVENT}', ${JSON.stringify({ detail })})`;
  await page.run(`void dispatchEvent(${event})`).catch(() => {});
}

async function readPath({ session }: BrowserPage, file: number): Promise<string> {
  const expression = `${FILES_IN_QUESTION}.get(${Number(file)})`;
  const { result } = await session.send('Runtime.evaluate', { expression });
  // A number that the page does not know evaluates to undefined, which has no objectId.
  const { objectId } = result;
  if (objectId === undefined) return '';
  try {
    return (await session.send('DOM.getFileInfo', { objectId })).path;
  } finally {
    // Until its release, this handle keeps the file object alive in the page.
    session.tell('Runtime.releaseObject', { objectId });
  }
}
