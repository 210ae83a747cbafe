import type { Browser } from '../browser/browser';
import type { BrowserPage } from '../browser/browser-page';
import type { DesktopWindow, DesktopWindows, Subscribe, WindowOptions } from '../desktop';
import { createEventSource } from '../system/event-source';
import type { createWorkArea } from '../work-area';
import {
  createHostWindow,
  type HostWindow,
  type HostWindowOptions,
  type WindowHost,
} from './host-window';

export interface WindowList extends DesktopWindows {
  readonly onAllClosed: Subscribe;
  /** Creates a window that belongs to the host itself, and is in no list. */
  createPanel(options: HostWindowOptions): HostWindow;
  find(window: DesktopWindow): HostWindow | undefined;
}

export function createWindowList(
  browser: Browser,
  workArea: ReturnType<typeof createWorkArea>,
  host: Omit<WindowHost, 'openPage'>,
): WindowList {
  let windows: readonly HostWindow[] = [];
  const allClosed = createEventSource();
  let lastId = 0;

  /**
   * The first window of the application follows its splash in the same window of the browser: it
   * opens faster, and nothing flickers.
   */
  async function openPage(options: WindowOptions): Promise<BrowserPage> {
    const bounds = workArea.centre(options);
    const splash = options.splash ? undefined : windows.find(({ isSplash }) => isSplash);
    const page = await splash?.giveUpPage();
    if (!page) return browser.openPage(bounds);
    page.session.release();
    page.place(bounds);
    return page;
  }

  const create = (options: HostWindowOptions): HostWindow =>
    createHostWindow(++lastId, options, { ...host, openPage });

  return {
    create(options) {
      const window = create(options);
      windows = [...windows, window];
      window.onClosed(() => {
        windows = windows.filter((other) => other !== window);
        if (windows.length === 0) allClosed.emit();
      });
      return window;
    },
    createPanel: create,
    find: ({ id }) => windows.find((window) => window.id === id),
    all: () => windows,
    focused: () => windows.find(({ focused }) => focused),
    workArea: workArea.read,
    onAllClosed: allClosed.on,
  };
}
