import { getThemeBackgroundColor } from '#shared/appearance';

import { desktop, type DesktopWindow } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { getSettings } from '../settings/settings';
import { fitWindowToDisplay, type WindowSize } from './display-fit';
import { windowIcon } from './window-icon';

const logger = createLogger('window');

interface AppWindowOptions extends WindowSize {
  readonly title: string;
  /** Names the window in the log, together with the context. */
  readonly label: 'renderer' | 'workspace' | 'route';
  readonly context?: Readonly<Record<string, unknown>>;
  /** Logged when the display is too small for the smallest size. */
  readonly clampedMessage?: string;
}

/** Creates a hidden window for the screens, with the rules that hold for every window of theirs. */
export function createAppWindow(options: AppWindowOptions): DesktopWindow {
  const { constrained, ...size } = fitWindowToDisplay(options, desktop().windows.workArea());
  if (constrained && options.clampedMessage) {
    logger.info(options.clampedMessage, { ...size, constrained });
  }
  const { theme, themeMode } = getSettings();
  const window = desktop().windows.create({
    ...size,
    title: options.title,
    background: getThemeBackgroundColor(theme, themeMode),
    icon: windowIcon(),
    bridge: true,
  });
  logWindowHealth(window, options.label, options.context ?? {});
  return window;
}

function logWindowHealth(
  window: DesktopWindow,
  label: string,
  context: Readonly<Record<string, unknown>>,
): void {
  window.onUnresponsive(() => logger.warn(`[${label}] window became unresponsive`, context));
  window.onResponsive(() => logger.info(`[${label}] window responsive again`, context));
  window.onLoadFailed(({ code, description, url }) =>
    logger.warn(`[${label}] renderer load failed`, {
      ...context,
      errorCode: code,
      errorDescription: description,
      url,
    }),
  );
  window.onConsole(({ level, message, source, line }) => {
    if (level === 'warning' || level === 'error') {
      logger.warn(`[${label}] ${message} (${source}:${line})`);
    }
  });
}

/** Brings a window to the user, also out of the task bar. */
export function bringForward(window: DesktopWindow): void {
  if (window.minimized) window.restore();
  window.show();
  window.focus();
}

/** Shows a new window as soon as its page can be seen without a flash. */
export function showWhenReady(window: DesktopWindow): void {
  const stop = window.onReadyToShow(() => {
    stop();
    window.show();
    window.focus();
  });
}
