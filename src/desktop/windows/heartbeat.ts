import { setTimeout as delay } from 'node:timers/promises';

import type { BrowserPage } from '../browser/browser-page';

const PAUSE_MS = 1000;

/** A page hangs that does not answer for so many moments, after each of which the browser does. */
const PATIENCE = { moments: 3, momentMs: 500 };

interface WatchedPage {
  /** True while it makes room for the next page. */
  isLeaving(): boolean;
  /** Resolves to true once the page answers, and to false when it is not connected. */
  answers(): Promise<boolean>;
}

interface Reports {
  readonly unresponsive: () => void;
  readonly responsive: () => void;
  /** It hangs, and so will never make room for the next page. */
  readonly stuck: () => void;
  /** It went to the next page while it was detached, and so without the script that connects it. */
  readonly unconnected: () => void;
}

/**
 * Asks a page again and again whether it still answers, and reports each change. One that hangs is
 * detached until it answers: the browser does not let the user close it while somebody is connected.
 */
export async function followHeartbeat(
  { session, detach, reattach, readPlace }: BrowserPage,
  page: WatchedPage,
  reports: Reports,
): Promise<void> {
  let state: 'well' | 'hangs' | 'recovers' = 'well';
  let hasEnded = false;
  void session.ended.then(() => (hasEnded = true));

  /** Undefined for a page that stays silent. When the whole machine stood still, that is not its fault. */
  async function answer(): Promise<boolean | undefined> {
    let given: boolean | undefined;
    const giving = page.answers().then((isThere) => (given = isThere));
    for (let moment = 0; given === undefined && moment < PATIENCE.moments; moment++) {
      await Promise.race([giving, delay(PATIENCE.momentMs, undefined, { ref: false })]);
      if (given === undefined) await readPlace().catch(() => {}); // The browser's answer.
    }
    return given;
  }

  for (;;) {
    const isThere = await answer();
    if (hasEnded) return;
    if (isThere === undefined && page.isLeaving()) return reports.stuck();
    if (isThere === undefined && state !== 'hangs') {
      state = 'hangs';
      detach();
      reports.unresponsive();
    } else if (isThere !== undefined && state === 'hangs') {
      state = 'recovers';
      reattach();
      reports.responsive();
    } else if (isThere) {
      state = 'well';
    } else if (state === 'recovers' && !page.isLeaving()) {
      reports.unconnected();
    }
    await delay(PAUSE_MS, undefined, { ref: false });
  }
}
