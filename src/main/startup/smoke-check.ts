/*
 * Probes a window until its page has drawn something, then reports success to the log, an optional
 * file and standard output. A page that never gets there makes the check throw.
 */
import { writeFileSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';

import type { DesktopWindow } from '../../desktop/desktop';
import { createLogger } from '../core/logger';

const logger = createLogger('main');

/**
 * 31 probes have 30 pauses of 100 ms between them, so a page gets about 3 seconds plus the time of
 * the probes.
 */
const ATTEMPTS = 31;
const PAUSE_MS = 100;

/** What the page says about itself. */
interface PageProbe {
  readonly url: string;
  readonly title: string;
  readonly readyState: string;
  readonly hasRoot: boolean;
  readonly bodyTextLength: number;
  readonly containsDashboard: boolean;
}

/**
 * Sent to the page as text, so it can use nothing from this module.
 */
const PROBE = `(() => {
  const text = (document.body?.innerText ?? '').trim();
  return {
    url: location.href,
    title: document.title,
    readyState: document.readyState,
    hasRoot: document.querySelector('qx-root') !== null,
    bodyTextLength: text.length,
    containsDashboard: text.includes('Dashboard'),
  };
})()`;

/** Reports that the screens have drawn themselves, or fails with what it found instead. */
export async function confirmScreensWork(
  window: DesktopWindow,
  readyFile: string | undefined,
): Promise<void> {
  const renderer = await probeUntilDrawn(window);
  logger.info('Orvane smoke launch ready', { ...renderer });
  if (readyFile) {
    const report = { readyAt: new Date().toISOString(), renderer };
    writeFileSync(readyFile, JSON.stringify(report, null, 2));
  }
  // Written after the file, so whoever waits for this line finds the report complete.
  process.stdout.write('[orvane-smoke] READY\n');
}

async function probeUntilDrawn(window: DesktopWindow): Promise<PageProbe> {
  for (let attempt = 1; ; attempt++) {
    const probe = await window.run<PageProbe>(PROBE);
    // containsDashboard is only reported and does not decide.
    if (probe.hasRoot && probe.readyState !== 'loading' && probe.bodyTextLength > 20) return probe;
    if (attempt === ATTEMPTS) {
      throw new Error(`Renderer smoke check failed: ${JSON.stringify(probe)}`);
    }
    await delay(PAUSE_MS);
  }
}
