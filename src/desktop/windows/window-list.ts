import type { WorkArea } from '#shared/bridge-messages';

import type { Browser } from '../browser/browser';
import type { BrowserPage } from '../browser/browser-page';
import type { WindowBounds } from '../browser/protocol';
import type { DesktopWindow, DesktopWindows, Subscribe } from '../desktop';
import { createEventSource } from '../system/event-source';
import type { WindowDressing } from '../x11/window-dressing';
import { createWindowFrame } from './window-frame';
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

/** Where windows come from. */
interface Origin {
  readonly browser: Browser;
  /** Is there where a window is on the screen before anything is drawn in it. */
  readonly dressing: WindowDressing | undefined;
}

export function createWindowList(
  { browser, dressing }: Origin,
  host: Omit<WindowHost, 'openPage' | 'frame' | 'workArea'>,
): WindowList {
  const frame = createWindowFrame();
  let windows: readonly HostWindow[] = [];
  let workArea: WorkArea | undefined;
  const allClosed = createEventSource();
  const focused = createEventSource();
  let lastId = 0;

  /**
   * The splash fills the display, because the main window follows it in the same window of the
   * browser: nothing moves or flickers, and no second window has to open.
   */
  async function openPage(
    { over, panel, splash, width, height, background }: HostWindowOptions,
    address: string,
  ): Promise<BrowserPage> {
    // At once, because the splash may be closed in the next moment.
    const given =
      splash || panel ? undefined : windows.find(({ isSplash }) => isSplash)?.giveUpPage();
    if (given) {
      (await given).session.release();
      return given;
    }
    const area = (await over?.readPlace()) ?? workArea;
    // A panel is as large as its content.
    const size = { width, height: height + (panel ? frame.height : 0) };
    const bounds = area ? frame.inner(centreIn(area, size)) : { width, height };
    const opening = browser.openPage(bounds, splash ? address : undefined);
    const uncover = dressing?.dressNext(background);
    const page = await opening;
    if (uncover) whenDrawn(page, uncover);
    if (!splash) page.place(bounds);
    return page;
  }

  const create = (options: HostWindowOptions): HostWindow =>
    createHostWindow(++lastId, options, {
      ...host,
      frame,
      openPage,
      workArea: () => workArea,
      onState(state) {
        workArea = state.workArea;
        host.onState(state);
      },
    });

  return {
    create(options) {
      const window = create(options);
      windows = [...windows, window];
      window.onFocus(focused.emit);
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
    workArea: () => workArea,
    onFocus: focused.on,
    onAllClosed: allClosed.on,
  };
}

/** Resolves in a page that is on the screen. */
const DRAWN = `new Promise((resolve) => {
  new PerformanceObserver(resolve).observe({ type: 'paint', buffered: true });
}).then(() => 0)`;
/** A page that takes longer has failed, and the window may show what the browser says. */
const DRAWING_PATIENCE_MS = 8000;

function whenDrawn({ session, run }: BrowserPage, act: () => void): void {
  let isDone = false;
  const once = () => {
    if (!isDone) act();
    isDone = true;
  };
  session.on('Page.loadEventFired', () => {
    if (!isDone) run(DRAWN).then(once, () => {}); // It may lead on to another page.
  });
  void session.ended.then(once);
  setTimeout(once, DRAWING_PATIENCE_MS).unref();
}

/** The place of a window in the middle of an area, or of another window. */
function centreIn(
  area: WorkArea,
  { width, height }: { readonly width: number; readonly height: number },
): Required<WindowBounds> {
  return {
    left: Math.max(area.left, Math.round(area.left + (area.width - width) / 2)),
    top: Math.max(area.top, Math.round(area.top + (area.height - height) / 2)),
    width,
    height,
  };
}
