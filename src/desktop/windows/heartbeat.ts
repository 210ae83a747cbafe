import type { BrowserPage } from '../browser/browser-page';

const INTERVAL_MS = 5000;

/** Asks a page now and then whether it still answers, and reports each change. */
export function followHeartbeat(
  { run, session }: BrowserPage,
  report: (change: 'unresponsive' | 'responsive') => void,
): void {
  let waits = false;
  let hangs = false;
  const timer = setInterval(async () => {
    if (waits) {
      if (!hangs) report('unresponsive');
      hangs = true;
      return;
    }
    waits = true;
    await run('0').catch(() => {});
    waits = false;
    if (hangs) report('responsive');
    hangs = false;
  }, INTERVAL_MS).unref();
  void session.ended.then(() => clearInterval(timer));
}
