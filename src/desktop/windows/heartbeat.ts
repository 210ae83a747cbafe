import { setTimeout as delay } from 'node:timers/promises';

import type { BrowserPage } from '../browser/browser-page';

const PAUSE_MS = 1000;

/** A page that takes longer to answer hangs. */
const PATIENCE_MS = 1500;

/**
 * Asks a page again and again whether it still answers, and reports each change. One that hangs is
 * detached until it answers: the browser does not let the user close it while somebody is connected.
 * One that makes room for the next page need not answer. Detached, it would wait for ever for leave to go.
 */
export async function followHeartbeat(
  { session, detach, reattach }: BrowserPage,
  page: { isLeaving(): boolean; answers(): Promise<boolean> },
  report: (change: 'unresponsive' | 'responsive') => void,
): Promise<void> {
  let hangs = false;
  let hasEnded = false;
  let patience: NodeJS.Timeout | undefined;
  void session.ended.then(() => {
    hasEnded = true;
    clearTimeout(patience);
  });

  function beginToWait(): void {
    patience = setTimeout(giveUp, PATIENCE_MS).unref();
  }

  function giveUp(): void {
    if (page.isLeaving()) return beginToWait();
    hangs = true;
    detach();
    report('unresponsive');
  }

  while (!hasEnded) {
    if (!hangs) beginToWait();
    const isThere = page.isLeaving() || (await page.answers());
    clearTimeout(patience);
    if (hangs && isThere && !hasEnded) {
      hangs = false;
      reattach();
      report('responsive');
    }
    await delay(PAUSE_MS, undefined, { ref: false });
  }
}
