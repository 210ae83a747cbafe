import type { BrowserPage } from '../browser/browser-page';
import type { Place } from '../browser/protocol';
import type { WindowOptions } from '../desktop';
import type { WindowFrame } from './window-frame';

/** Long enough for the user to let go of the edge. */
const PAUSE_MS = 300;

/**
 * Makes a window as large again as it has to be, once the user has made it too small. The browser
 * knows no limit itself. Call the returned function whenever the window may have changed.
 */
export function keepLargeEnough(
  { minWidth = 0, minHeight = 0 }: WindowOptions,
  frame: WindowFrame,
) {
  let timer: NodeJS.Timeout | undefined;
  return ({ place }: BrowserPage, inner: Place): void => {
    const { left, top, width, height, windowState } = frame.outer(inner);
    clearTimeout(timer);
    if (windowState !== 'normal' || (width >= minWidth && height >= minHeight)) return;
    const size = { width: Math.max(width, minWidth), height: Math.max(height, minHeight) };
    timer = setTimeout(() => place(frame.inner({ left, top, ...size })), PAUSE_MS).unref();
  };
}
