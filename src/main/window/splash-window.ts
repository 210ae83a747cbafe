import { setTimeout as delay } from 'node:timers/promises';

import { SPLASH_PATH } from '#shared/page-address';

import { desktop, type DesktopWindow } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { firstPage } from './first-page';
import { readLastLook } from './last-look';

const logger = createLogger('window');

const BACKGROUNDS: Readonly<Record<string, string>> = { dark: '#070a0f', light: '#f8fafc' };
const SHOWN_AFTER_MS = 600;
const PATIENCE_MS = 15_000;

/** Resolves once the page is on the screen. One that lies behind others never gets there. */
const PAINTED = `new Promise((resolve) => {
  new PerformanceObserver(resolve).observe({ type: 'paint', buffered: true });
  setTimeout(resolve, document.hidden ? 0 : 3000);
}).then(() => 0)`;

let splash: DesktopWindow | undefined;
let shown: Promise<void> = Promise.resolve();

/**
 * Resolves when the card is on the screen; fails when no window can open. A card that does not come
 * is closed: the main window then gets a page of its own.
 */
export async function splashShown(): Promise<void> {
  const isThere = shown.then(() => true);
  if (!(await Promise.race([isThere, delay(PATIENCE_MS, false, { ref: false })]))) splash?.close();
}

/**
 * Shows the card that stands on the screen until the main window comes. It opens before the data, so
 * it comes in the look of the last start.
 */
export function createSplashWindow(): void {
  const { theme, themeMode } = readLastLook();
  const window = desktop().windows.create({
    width: 520,
    height: 370,
    title: 'Orvane',
    background: BACKGROUNDS[themeMode] ?? '#070a0f',
    bridge: false,
    splash: true,
  });
  splash = window;
  const crash = new Promise<void>((resolve) => window.onCrashed(() => resolve()));
  shown = Promise.race([firstPage(window).then(() => window.run<void>(PAINTED)), crash]);
  shown.catch(() => {}); // Whoever waits for it hears of it.
  window.onClosed(() => (splash = undefined));
  // In the page of a card that has crashed, the main window would not be connected.
  window.onCrashed(() => window.close());

  const show = () => {
    if (!window.visible && !window.closed) window.show({ focus: false });
  };
  window.onReadyToShow(show);
  window.onLoaded(show);
  window.onLoadFailed(({ code, description }) => {
    if (window.closed) return;
    logger.warn('Splash failed to load', {
      splashPath: SPLASH_PATH,
      errorCode: code,
      errorDescription: description,
    });
    show();
  });
  setTimeout(show, SHOWN_AFTER_MS).unref();
  window.load(`${SPLASH_PATH}?${new URLSearchParams({ theme, mode: themeMode })}`);
}

/** Gives the card the colours that the user chose. It keeps its own when that is not possible. */
export async function applySplashTheme(look: { theme: string; themeMode: string }): Promise<void> {
  const colors = [look.theme, look.themeMode].map((name) => JSON.stringify(name)).join();
  // The card is only there for a moment: a failure is not worth a word in the log.
  await splash?.run(`globalThis.applyTheme?.(${colors})`).catch(() => {});
}

export function closeSplashWindow(): void {
  splash?.close();
}
