import type { BrowserPage } from '../browser/browser-page';
import type { Place } from '../browser/protocol';
import type { WindowOptions } from '../desktop';

/** Long enough for the user to let go of the edge. */
const PAUSE_MS = 300;

/**
 * Makes a window as large again as it has to be, once the user has made it too small. The browser
 * knows no limit itself. Call the returned function whenever the window may have changed.
 */
export function keepLargeEnough({ minWidth = 0, minHeight = 0 }: WindowOptions) {
  let timer: NodeJS.Timeout | undefined;
  return ({ place }: BrowserPage, { left, top, width, height, windowState }: Place): void => {
    clearTimeout(timer);
    if (windowState !== 'normal' || (width >= minWidth && height >= minHeight)) return;
    const size = { width: Math.max(width, minWidth), height: Math.max(height, minHeight) };
    timer = setTimeout(() => place({ left, top, ...size }), PAUSE_MS).unref();
  };
}
