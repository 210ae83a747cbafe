/*
 * Builds a window object that outlives its browser page: hiding closes the page, and showing opens
 * another at the remembered address. The flags and the look are kept here, the address in the
 * navigation, and the page itself in createWindowPage, which calls back when a page sends a
 * notice, fails or is lost. Notices update the flags and become events. However the window
 * finishes, it passes through end, which closes the socket and emits closed once.
 */
import {
  LOOK_EVENT,
  type Notice,
  type PageLook,
  type PageState,
  type WorkArea,
} from '#shared/bridge-messages';
import { APP_ORIGIN } from '#shared/page-address';

import type { BrowserPage } from '../browser/browser-page';
import type { DesktopWindow, Subscribe, WindowOptions } from '../desktop';
import type { Pages } from '../pages/page-rules';
import { isRefused } from '../system/event-source';
import type { WindowSockets } from '../window-sockets';
import { tellFilePlace } from './file-place';
import { createNavigation } from './navigation';
import type { PageScript } from './page-script';
import { keepLargeEnough } from './smallest-size';
import { captureParts } from './capture-parts';
import { editText } from './text-edits';
import type { WindowFrame } from './window-frame';
import { createWindowEvents, subscriptionsOf } from './window-events';
import { createWindowPage } from './window-page';

/** What a window needs of the host. */
export interface WindowHost {
  readonly pages: Pages;
  readonly sockets: WindowSockets;
  readonly pageScript: PageScript;
  readonly frame: WindowFrame;
  /** Opens a window of the browser, or takes over that of the splash. */
  openPage(options: HostWindowOptions, address: string): Promise<BrowserPage>;
  onState(state: PageState): void;
  /** Undefined until a page has told it. */
  workArea(): WorkArea | undefined;
}

export interface HostWindowOptions extends WindowOptions {
  /** Gives the page the `panel` object, which takes and sends messages. */
  readonly panel?: true;
  /** The window that this one opens in the middle of. */
  readonly over?: HostWindow;
}

export interface HostWindow extends DesktopWindow {
  readonly focused: boolean;
  readonly isSplash: boolean;
  readonly look: PageLook;
  readonly onFocus: Subscribe;
  readonly onMessage: Subscribe<unknown>;
  /** Undefined while the browser has no window for it. */
  readPlace(): Promise<WorkArea | undefined>;
  /** Closes this window, but leaves that of the browser open for another one. */
  giveUpPage(): Promise<BrowserPage> | undefined;
}

/**
 * A window of the application. The browser cannot hide a window, so it has one only while this one
 * is shown, or once a script is to run in it.
 */
export function createHostWindow(
  id: number,
  options: HostWindowOptions,
  host: WindowHost,
): HostWindow {
  // These flags can run ahead of the browser: minimize and maximize set them at once, and
  // readState later puts in what the browser says.
  const state = {
    closed: false,
    visible: false,
    focused: false,
    minimized: false,
    maximized: false,
  };
  let look: PageLook = { icon: options.icon, titleBarColor: options.background };
  const events = createWindowEvents();
  const navigation = createNavigation(events, host.pages);
  const socket = options.bridge
    ? host.sockets.open({
        // Asked anew at each connection, because the address changes as the page navigates.
        origin: () => new URL(navigation.address).origin,
        // The window constant is assigned further down, so this may not be called before
        // createHostWindow has reached it.
        sender: () => ({ window, url: navigation.address }),
      })
    : undefined;
  const checkSize = keepLargeEnough(options, host.frame);

  // Reads look and address at each call, so a script made earlier goes stale when either changes.
  const startScript = (): string =>
    host.pageScript({
      title: options.title,
      look,
      origin: new URL(navigation.address).origin,
      socket: socket?.address,
      panel: options.panel,
    });

  const page = createWindowPage({
    events,
    navigation,
    pages: host.pages,
    socket,
    background: options.background,
    openPage: () => host.openPage(options, navigation.address),
    startScript,
    receive,
    // Listeners hear why the load failed before they hear closed. Code 0 is also what the
    // navigation gives for an error without an HTTP status.
    fail(description) {
      events.loadFailed.emit({ code: 0, description, url: navigation.address });
      end();
    },
    lose,
  });

  // One notice can carry several parts, and each is handled. Comparing with undefined lets a file
  // numbered 0 or an empty message through.
  function receive(opened: BrowserPage, notice: Notice): void {
    const { edit, externalLink, fileInQuestion, message, state: change } = notice;
    if (edit) editText(opened.session, edit);
    if (fileInQuestion !== undefined) void tellFilePlace(opened, fileInQuestion);
    if (externalLink !== undefined) host.pages.reportExternalLink(externalLink);
    if (message !== undefined) events.message.emit(message);
    if (!change) return;
    // Compares with the old flag before it is overwritten: two notices in a row with focused true
    // emit one focus event.
    if (change.focused && !state.focused) events.focus.emit();
    state.focused = change.focused;
    host.onState(change);
    // If the place cannot be read, minimized and maximized stay as they were.
    readState(opened, change.workArea).catch(() => {});
  }

  // The frame learns from the place before the size is checked, since checkSize works with that
  // same frame. A windowState of 'normal' clears both flags.
  async function readState(opened: BrowserPage, area: WorkArea): Promise<void> {
    const place = await opened.readPlace();
    host.frame.learn(place, area);
    state.minimized = place.windowState === 'minimized';
    state.maximized = place.windowState === 'maximized';
    checkSize(opened, place);
  }

  /** Whoever wants the window to stay gets a new page. */
  function lose(what: 'page' | 'stuck page' | 'browser'): void {
    // Listeners of crashed run first and may open a page again; the window ends if none is open
    // afterwards. A lost page asks the closing listeners, while a stuck one skips them and is
    // replaced if the window is visible.
    if (what === 'browser') {
      events.crashed.emit({ reason: 'killed' });
      if (!page.isOpen) end();
    } else if (what === 'page' && !isRefused(events.closing.emit)) {
      end();
    } else if (state.visible) {
      // The browser does not always ask before it closes a page: never one that loads or hangs.
      void open();
    }
    // The maximized flag outlives the lost page, so its successor has to be filled again.
    if (page.isOpen && state.maximized) window.maximize();
  }

  // Showing, loading, running scripts and capturing all open pages through here, so a closed
  // window refuses them.
  const open = (): Promise<BrowserPage> =>
    state.closed ? Promise.reject(new Error('The window has closed.')) : page.open();

  // Can be reached more than once, so the first call wins. The flags change before closed is
  // emitted, and listeners already see the window as closed.
  function end(): void {
    if (state.closed) return;
    Object.assign(state, { closed: true, visible: false, focused: false });
    socket?.close();
    events.closed.emit();
  }

  // The event tells the page that is open now, and the new start script serves documents loaded
  // later. Both carry the merged look: after setTitle and then setIcon, the detail holds title and
  // icon.
  function changeLook(change: PageLook): void {
    look = { ...look, ...change };
    const detail = JSON.stringify({ detail: look });
    page.use((opened) => {
      opened.setStartScript(startScript());
      opened.run(`void dispatchEvent(new CustomEvent('${LOOK_EVENT}', ${detail}))`).catch(() => {});
    });
  }
  const window: HostWindow = {
    id,
    isSplash: options.splash === true,
    get look() {
      return look;
    },
    get closed() {
      return state.closed;
    },
    get visible() {
      return state.visible;
    },
    get focused() {
      return state.focused;
    },
    get minimized() {
      return state.minimized;
    },
    get maximized() {
      return state.maximized;
    },
    get address() {
      return navigation.address;
    },

    load(target) {
      // A target such as '/settings' is resolved against the application's origin, while a full
      // address keeps its own. An invalid one throws and leaves the old address.
      navigation.address = new URL(target, APP_ORIGIN).href;
      // While hidden, the address is just remembered. Becoming ready waits for a later turn, so a
      // caller can still subscribe after load returns.
      if (page.isOpen) page.use(navigation.go);
      else if (state.visible) void open();
      // Hidden, it has nothing to wait for: it opens with its page. The splash is not to lose a moment.
      else if (options.splash) navigation.becomeReady();
      else setImmediate(navigation.becomeReady);
    },
    reload({ ignoreCache = false } = {}) {
      page.use((opened) => navigation.reload(opened, ignoreCache));
    },
    show({ focus = true } = {}) {
      if (state.closed) return;
      // Has to be read before open changes it. A page that is newly opened is not brought to the
      // front separately.
      const isNew = !page.isOpen;
      state.visible = true;
      void open();
      if (focus && !isNew) window.focus();
    },
    hide() {
      // Unlike close, this asks no closing listener and leaves closed false, so show can bring the
      // window back.
      Object.assign(state, { visible: false, focused: false });
      page.close();
    },
    focus: () => page.use(({ session }) => session.tell('Page.bringToFront', {})),
    minimize() {
      state.minimized = true;
      page.use(({ setState }) => setState('minimized'));
    },
    maximize() {
      state.maximized = true;
      // Passes the function itself, as the work area may not be known yet.
      page.use(({ fill }) => fill(host.workArea));
    },
    restore() {
      Object.assign(state, { minimized: false, maximized: false });
      page.use(({ setState }) => setState('normal'));
    },
    close() {
      // A refusal leaves page and flags untouched.
      if (state.closed || isRefused(events.closing.emit)) return;
      page.close();
      end();
    },
    setTitle: (title) => changeLook({ title }),
    setIcon: (icon) => changeLook({ icon }),
    setTitleBarColor: (titleBarColor) => changeLook({ titleBarColor }),

    send(channel, message) {
      // Without a bridge there is no socket, and the message is dropped silently.
      if (state.closed) throw new Error('The window has closed.');
      socket?.send(channel, message);
    },
    get backlog() {
      return socket?.backlog() ?? 0;
    },
    async run(script) {
      // This gives a hidden window a page too, but leaves visible false.
      const opened = await open();
      // The script waits for the page to load. Should the session end first, the race is over as
      // well, and the caller is not left waiting for an arrival.
      await Promise.race([navigation.arrival(), opened.session.ended]);
      return opened.run(script);
    },
    async capture() {
      const { session } = await open();
      const picture = { format: 'png', captureBeyondViewport: true } as const;
      const { data } = await session.send('Page.captureScreenshot', picture);
      return Buffer.from(data, 'base64');
    },
    captureParts: async (size, parts) => captureParts((await open()).session, size, parts),
    // Looks at the current page instead of opening one, so asking for the place does not make a
    // window appear.
    readPlace: async () => (await page.current())?.readPlace(),
    giveUpPage() {
      // The page is taken out before the window ends, so that the next window can have it. No
      // closing listener is asked.
      const given = page.giveUp();
      end();
      return given;
    },

    ...subscriptionsOf(events),
  };
  return window;
}
