import type { WorkArea } from '#shared/bridge-messages';

import type { Browser } from '../browser/browser';
import type { DesktopWindow, DesktopWindows, Subscribe } from '../desktop';
import { createEventSource } from '../system/event-source';
import { centreIn, type WorkAreaMemory } from '../work-area';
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

/** For the first start on a machine. */
const WORK_AREA = `({
  left: screen.availLeft,
  top: screen.availTop,
  width: screen.availWidth,
  height: screen.availHeight,
})`;

export function createWindowList(
  browser: Browser,
  workArea: WorkAreaMemory,
  host: Omit<WindowHost, 'openPage'>,
): WindowList {
  let windows: readonly HostWindow[] = [];
  const allClosed = createEventSource();
  let lastId = 0;

  /**
   * The first window of the application follows its splash in the same window of the browser: it
   * opens faster, and nothing flickers.
   */
  async function openPage({ over, splash, width, height }: HostWindowOptions) {
    const size = { width, height };
    const area = (await over?.readPlace()) ?? workArea.read();
    const previous = splash ? undefined : windows.find(({ isSplash }) => isSplash);
    const page =
      (await previous?.giveUpPage()) ??
      (await browser.openPage(area ? centreIn(area, size) : size));
    page.session.release();
    page.place(centreIn(area ?? (await page.run<WorkArea>(WORK_AREA)), size));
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
