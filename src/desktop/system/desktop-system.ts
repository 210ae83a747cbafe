/*
 * Joins the system features in one object: some functions pass through unchanged, others are built
 * around the host context. The notifier is made once per object, so its calls share one queue.
 */
import type { DesktopSystem } from '../desktop';
import type { HostContext } from '../host-context';
import { createNotifier } from './notifications';
import { createImageRedrawing } from './redraw-image';
import { captureScreen } from './screen-capture';
import { openAddress, openPath, revealFile } from './system-opener';
import { moveToTrash } from './trash';

export function createDesktopSystem(context: HostContext): DesktopSystem {
  return {
    openAddress,
    openPath,
    revealFile,
    moveToTrash,
    writeClipboard(text, html) {
      const item = JSON.stringify({ 'text/plain': text, 'text/html': html });
      return context.runHidden(`navigator.clipboard.write([new ClipboardItem(${item})])`);
    },
    notify: createNotifier(context),
    // A getter asks the context at each read; a plain property would freeze the value from
    // creation.
    get prefersDark() {
      return context.prefersDark;
    },
    onThemeChange: context.onThemeChange,
    captureScreen,
    redrawImage: createImageRedrawing(context),
    printToPdf: context.print,
  };
}
