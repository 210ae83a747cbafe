import type { DesktopWindow } from '../../desktop/desktop';

/**
 * Resolves when a window has shown its page, or a page that says why not. Fails with the reason when
 * the window itself cannot open.
 */
export function firstPage(window: DesktopWindow): Promise<void> {
  return new Promise((resolve, reject) => {
    window.onLoaded(resolve);
    window.onLoadFailed(({ description }) =>
      // One that cannot open closes right after.
      queueMicrotask(() => {
        if (!window.closed) return resolve();
        reject(new Error(`The browser could not open the main window. ${description}`));
      }),
    );
    window.onClosed(() => setImmediate(resolve));
  });
}
