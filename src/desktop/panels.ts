/*
 * Opens a window for HTML that the caller supplies and returns a handle to it. The HTML is
 * registered under a policy first, which gives the address that the window loads, and is removed
 * again when the window closes. Messages to the page travel as a script that dispatches an event
 * there.
 */
import { PANEL_EVENT } from '#shared/bridge-messages';

import type { DesktopWindow } from './desktop';
import type { HostContext, Panel, PanelOptions } from './host-context';
import type { HostDocuments } from './pages/host-documents';
import type { HostWindow, HostWindowOptions } from './windows/host-window';

/** The page brings everything along, and reaches nothing outside. */
const POLICY =
  "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data:; font-src data:";

interface Setup {
  readonly documents: HostDocuments;
  createWindow(options: HostWindowOptions): HostWindow;
  findWindow(window: DesktopWindow): HostWindow | undefined;
}

/** Opens windows with pages that the host itself wrote. */
export function createPanels({
  documents,
  createWindow,
  findWindow,
}: Setup): HostContext['openPanel'] {
  return async ({ html, parent, ...options }: PanelOptions): Promise<Panel> => {
    const document = documents.add(html, POLICY);
    const owner = parent && findWindow(parent);
    const window = createWindow({
      ...options,
      background: owner?.look.titleBarColor ?? '#ffffff',
      icon: owner?.look.icon,
      bridge: false,
      panel: true,
      over: owner,
    });
    // The panel comes forward and closes together with its owner. Without an owner both entries
    // are undefined, which is why the cleanup calls them optionally.
    const stops = [owner?.onFocus(window.focus), owner?.onClosed(window.close)];
    window.onClosed(() => {
      document.remove();
      stops.forEach((stop) => stop?.());
    });
    window.load(document.address);
    window.show();
    return {
      send(message) {
        // JSON is also valid source code, so quotes in a message stay inside its strings: the text
        // hi becomes {"detail":"hi"}, the options of the event.
        const detail = JSON.stringify({ detail: message });
        window
          .run(`void dispatchEvent(new CustomEvent('${PANEL_EVENT}', ${detail}))`)
          .catch(() => {});
      },
      onMessage: window.onMessage,
      onClosed: window.onClosed,
      focus: window.focus,
      close: window.close,
    };
  };
}
