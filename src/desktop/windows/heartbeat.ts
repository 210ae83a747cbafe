import { setTimeout as delay } from 'node:timers/promises';

import type { BrowserPage } from '../browser/browser-page';

const PAUSE_MS = 1000;

/** A page that takes longer to answer hangs. */
const PATIENCE_MS = 1500;

/**
 * Asks a page again and again whether it still answers, and reports each change. One that hangs is
 * detached until it answers: the browser does not let the user close it while somebody is connected.
 */
export async function followHeartbeat(
  { session, detach, reattach }: BrowserPage,
  answers: () => Promise<boolean>,
  report: (change: 'unresponsive' | 'responsive') => void,
): Promise<void> {
  let hangs = false;
  let hasEnded = false;
  let patience: NodeJS.Timeout | undefined;
  void session.ended.then(() => {
    hasEnded = true;
    clearTimeout(patience);
  });

  function giveUp(): void {
    if (hangs) return;
    hangs = true;
    detach();
    report('unresponsive');
  }

  while (!hasEnded) {
    patience = setTimeout(giveUp, PATIENCE_MS).unref();
    const isThere = await answers();
    clearTimeout(patience);
    if (hangs && isThere && !hasEnded) {
      hangs = false;
      reattach();
      report('responsive');
    }
    await delay(PAUSE_MS, undefined, { ref: false });
  }
}
