import { desktop, type DesktopWindow } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { getSettings } from '../settings/settings';

const logger = createLogger('window');

const PAGE = '/splash/index.html';
const SHOWN_AFTER_MS = 600;

let splash: DesktopWindow | undefined;

/** Shows the small card that stands on the screen until the main window comes. */
export function createSplashWindow(): DesktopWindow {
  const window = desktop().windows.create({
    width: 520,
    height: 370,
    title: 'Orvane',
    background: '#070a0f',
    bridge: false,
    splash: true,
  });
  splash = window;
  window.onClosed(() => (splash = undefined));

  const show = () => {
    if (!window.visible && !window.closed) window.show({ focus: false });
  };
  window.onReadyToShow(show);
  window.onLoaded(show);
  window.onLoadFailed(({ code, description }) => {
    if (window.closed) return;
    logger.warn('Splash failed to load', {
      splashPath: PAGE,
      errorCode: code,
      errorDescription: description,
    });
    show();
  });
  setTimeout(show, SHOWN_AFTER_MS).unref();
  window.load(PAGE);
  return window;
}

/** Gives the card the colours that the user chose. It keeps its own when that is not possible. */
export async function applySplashTheme(): Promise<void> {
  try {
    const { theme, themeMode } = getSettings();
    const colors = [theme, themeMode].map((name) => JSON.stringify(name)).join();
    await splash?.run(`globalThis.applyTheme?.(${colors})`);
  } catch {
    // The card is only there for a moment: it is not worth a word in the log.
  }
}

export function closeSplashWindow(): void {
  splash?.close();
}
