import type { DesktopSystem } from '../desktop';
import type { HostContext } from '../host-context';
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
    writeClipboard: (text) =>
      context.runHidden(`navigator.clipboard.writeText(${JSON.stringify(text)})`),
    notify: ({ title, body }) => context.runHidden(notificationScript(title, body)),
    get prefersDark() {
      return context.prefersDark;
    },
    onThemeChange: context.onThemeChange,
    captureScreen,
    redrawImage: createImageRedrawing(context),
    printToPdf: context.print,
  };
}

/** Shows a notification and tells, once it has gone, whether it was clicked. */
function notificationScript(title: string, body: string): string {
  return `new Promise((resolve, reject) => {
    const notification = new Notification(${JSON.stringify(title)}, ${JSON.stringify({ body })});
    notification.onclick = () => (notification.close(), resolve(true));
    notification.onclose = () => resolve(false);
    notification.onerror = () => reject(new Error('The system shows no notifications.'));
  })`;
}
