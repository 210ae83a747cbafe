import { APP_ORIGIN } from '#shared/page-address';

import { desktop, type DesktopWindow } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { quitCoordinator } from './quit';
import { bringForward, createAppWindow } from './app-window';
import { takeKeptPage } from './page-after-restart';
import { loadRenderer, loadRendererRoute } from './screens';

const logger = createLogger('window');

const SIZE = { width: 1440, height: 900, minWidth: 1024, minHeight: 680 };

let current: DesktopWindow | undefined;

/** The main window while it is open. */
export const mainWindow = (): DesktopWindow | undefined => current;

/** Creates the main window, hidden, and loads the screens. */
export function createWindow(): DesktopWindow {
  const window = createAppWindow({
    ...SIZE,
    title: 'Orvane',
    label: 'renderer',
    clampedMessage: 'Main window clamped to the display work area',
  });
  current = window;
  window.onCrashed(({ reason }) => recoverFromCrash(window, reason));
  window.onClosing((event) => quitCoordinator()?.onMainWindowClose(event));
  window.onClosed(() => (current = undefined));
  const page = takeKeptPage();
  if (page) loadRendererRoute(window, page);
  else loadRenderer(window);
  return window;
}

/** Fills the screen with the main window. */
export function revealMainWindow(window: DesktopWindow): void {
  if (window.closed) return;
  window.show();
  window.maximize();
  window.focus();
}

export function focusMainWindow(): void {
  if (!current) return;
  bringForward(current);
  desktop().app.bringToFront();
}

/** For whoever asks for Orvane while it runs without its main window. */
export function showOrCreateWindow(): void {
  if (current) {
    focusMainWindow();
    return;
  }
  const window = createWindow();
  window.onReadyToShow(() => revealMainWindow(window));
}

/** A page that crashes is loaded again, but not one that crashes over and over. */
const CRASHES = { reloads: 3, withinMs: 30_000 };
let crashes = 0;
let lastCrash = 0;

function recoverFromCrash(window: DesktopWindow, reason: string): void {
  logger.error('[renderer] process gone', { reason });
  const now = Date.now();
  if (now - lastCrash > CRASHES.withinMs) crashes = 0;
  lastCrash = now;
  crashes++;
  if (crashes > CRASHES.reloads) {
    logger.error('[renderer] repeated crashes — not auto-reloading further', { count: crashes });
    void desktop().dialogs.alert(
      'The main window keeps crashing.',
      'Your work is saved. Start Orvane again. If that does not help, update the browser that draws its windows.',
    );
  } else if (!window.closed) {
    const route = URL.parse(window.address, APP_ORIGIN)?.hash.slice(1);
    // The screen itself may be what crashes.
    if (crashes === 1 && route) loadRendererRoute(window, route);
    else loadRenderer(window);
  }
}
