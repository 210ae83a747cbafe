import {
  LOOK_EVENT,
  type Notice,
  NOTICE_FUNCTION,
  type PageLook,
  type PageState,
  type WorkArea,
} from '#shared/bridge-messages';
import { APP_ORIGIN } from '#shared/page-address';

import type { BrowserPage } from '../browser/browser-page';
import type { CommandLines } from '../command-lines';
import type { ConsoleLine, DesktopWindow, Refusable, Subscribe, WindowOptions } from '../desktop';
import type { Pages } from '../pages/page-rules';
import { createEventSource, isRefused } from '../system/event-source';
import { followConsole } from './console-lines';
import { followHeartbeat } from './heartbeat';
import { guardNavigation } from './navigation-guard';
import type { PageScript } from './page-script';
import { keepLargeEnough } from './smallest-size';

/** What a window needs of the host. */
export interface WindowHost {
  readonly pages: Pages;
  readonly commands: CommandLines;
  readonly pageScript: PageScript;
  /** Opens a window of the browser, or takes over that of the splash. */
  openPage(options: HostWindowOptions): Promise<BrowserPage>;
  onState(state: PageState): void;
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
  const events = {
    readyToShow: createEventSource(),
    loaded: createEventSource(),
    loadFailed: createEventSource<{ code: number; description: string; url: string }>(),
    closing: createEventSource<Refusable>(),
    closed: createEventSource(),
    crashed: createEventSource<{ reason: string }>(),
    unresponsive: createEventSource(),
    responsive: createEventSource(),
    console: createEventSource<ConsoleLine>(),
    focus: createEventSource(),
    message: createEventSource<unknown>(),
  };
  const state = {
    closed: false,
    visible: false,
    focused: false,
    minimized: false,
    maximized: false,
  };
  let look: PageLook = { icon: options.icon, titleBarColor: options.background };
  let address = APP_ORIGIN;
  let isReady = false;
  /** True while a page makes room for the next one, or this window closes it: nobody may refuse that. */
  let isLeaving = false;
  let page: Promise<BrowserPage> | undefined;
  const checkSize = keepLargeEnough(options);
  /** Resolves when the page that was last asked for has loaded. */
  let loading = Promise.withResolvers<void>();

  const commands = options.bridge
    ? host.commands.open({
        origin: () => new URL(address).origin,
        sender: () => ({ window, url: address }),
      })
    : undefined;

  /** Does something with the page, unless it closes meanwhile. */
  const withPage = (act: (page: BrowserPage) => void): void => void page?.then(act, () => {});

  function open(): Promise<BrowserPage> {
    if (state.closed) return Promise.reject(new Error('The window has closed.'));
    if (page) return page;
    const opening = host.openPage(options).then((opened) => {
      setUp(opened);
      go(opened);
      return opened;
    });
    opening.catch(({ message }: Error) => {
      events.loadFailed.emit({ code: 0, description: message, url: address });
      end();
    });
    return (page = opening);
  }

  function setUp(opened: BrowserPage): void {
    const { session } = opened;
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId === opened.id) isLeaving = !/^(sameDocument|historySame)/.test(navigationType);
    });
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === opened.id) isLeaving = false;
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId === undefined) address = frame.url + (frame.urlFragment ?? '');
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === opened.id) address = url;
    });
    session.on('Page.loadEventFired', () => void reportLoad(opened).catch(() => {}));
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return;
      session.tell('Page.handleJavaScriptDialog', {
        accept: isLeaving || !isRefused(events.closing.emit),
      });
    });
    session.on('Runtime.bindingCalled', ({ payload }) =>
      receiveNotice(opened, JSON.parse(payload)),
    );
    session.on('Inspector.targetCrashed', () => events.crashed.emit({ reason: 'crashed' }));
    void session.ended.then(async (what) => {
      if ((await page?.catch(() => undefined)) === opened) losePage(what);
    });
    session.keep(() => {
      session.tell('Page.enable', {});
      session.tell('Inspector.enable', {});
      session.tell('Runtime.addBinding', { name: NOTICE_FUNCTION });
      // It is for pages to come: one that is open has taken it already, and must not find it again.
      opened.run(`delete globalThis.${NOTICE_FUNCTION}`).catch(() => {});
      const color = rgba(options.background);
      session.tell('Emulation.setDefaultBackgroundColorOverride', { color });
      opened.setStartScript(startScript());
    });
    followConsole(session, events.console.emit);
    guardNavigation(opened, host.pages, (url) => url === address.replace(/#.*/s, ''));
    if (!commands) return;
    // Nobody expects an answer of a page that loads.
    const answers = async () => isLeaving || commands.heartbeat();
    void followHeartbeat(opened, answers, (change) => {
      if (change === 'responsive') void catchUp(opened).catch(() => {});
      events[change].emit();
    });
  }

  /** Learns what a page that hung has done between its first answer and being taken back. */
  async function catchUp(opened: BrowserPage): Promise<void> {
    // It reports its state when its size seems to change.
    const url = await opened.run<string>(`dispatchEvent(new Event('resize')); location.href`);
    isLeaving = false;
    if (host.pages.mayNavigate(url)) address = url;
    else go(opened);
  }

  function go({ navigate }: BrowserPage): void {
    loading = Promise.withResolvers();
    const url = address;
    navigate(url).then(
      ({ errorText }) => {
        if (errorText) events.loadFailed.emit({ code: 0, description: errorText, url });
      },
      () => {},
    );
  }

  async function reportLoad({ run }: BrowserPage): Promise<void> {
    // It runs as if the user had clicked: the browser asks before it closes a page only then.
    const status = await run('performance.getEntriesByType("navigation")[0]?.responseStatus');
    loading.resolve();
    if (typeof status === 'number' && status >= 400) {
      events.loadFailed.emit({
        code: status,
        description: 'The page was not found.',
        url: address,
      });
    } else {
      events.loaded.emit();
    }
    becomeReady();
  }

  function becomeReady(): void {
    if (isReady) return;
    isReady = true;
    events.readyToShow.emit();
  }

  function receiveNotice(opened: BrowserPage, { outside, message, state: change }: Notice): void {
    if (outside !== undefined) host.pages.sendOutside(outside);
    if (message !== undefined) events.message.emit(message);
    if (!change) return;
    if (change.focused && !state.focused) events.focus.emit();
    state.focused = change.focused;
    host.onState(change);
    readState(opened).catch(() => {});
  }

  async function readState(opened: BrowserPage): Promise<void> {
    const place = await opened.readPlace();
    state.minimized = place.windowState === 'minimized';
    state.maximized = place.windowState === 'maximized';
    checkSize(opened, place);
  }

  const startScript = (): string =>
    host.pageScript({
      title: options.title,
      look,
      origin: new URL(address).origin,
      socket: commands?.address,
      panel: options.panel,
    });

  function changeLook(change: PageLook): void {
    look = { ...look, ...change };
    const detail = JSON.stringify({ detail: look });
    withPage((opened) => {
      opened.setStartScript(startScript());
      opened.run(`void dispatchEvent(new CustomEvent('${LOOK_EVENT}', ${detail}))`).catch(() => {});
    });
  }

  /** The page has gone without being told to. Whoever wants the window to stay gets a new page. */
  function losePage(what: 'page' | 'browser'): void {
    page = undefined;
    if (what === 'browser') {
      events.crashed.emit({ reason: 'killed' });
      if (!page) end();
    } else if (!isRefused(events.closing.emit)) {
      end();
    } else if (state.visible) {
      // The browser does not always ask before it closes a page: never one that loads or hangs.
      void open();
    }
    if (page && state.maximized) window.maximize();
  }

  function end(): void {
    if (state.closed) return;
    Object.assign(state, { closed: true, visible: false, focused: false });
    commands?.close();
    events.closed.emit();
  }

  function closePage(): void {
    isLeaving = true;
    withPage((opened) => opened.close());
    page = undefined;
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

    load(target) {
      address = new URL(target, APP_ORIGIN).href;
      if (page) withPage(go);
      else if (state.visible) void open();
      // Hidden, it has nothing to wait for: it opens with its page.
      else setImmediate(becomeReady);
    },
    reload({ ignoreCache = false } = {}) {
      withPage(({ session }) => session.tell('Page.reload', { ignoreCache }));
    },
    show({ focus = true } = {}) {
      if (state.closed) return;
      const isNew = !page;
      state.visible = true;
      void open();
      if (focus && !isNew) window.focus();
    },
    hide() {
      Object.assign(state, { visible: false, focused: false });
      closePage();
    },
    focus: () => withPage(({ session }) => session.tell('Page.bringToFront', {})),
    minimize() {
      state.minimized = true;
      withPage(({ setState }) => setState('minimized'));
    },
    maximize() {
      state.maximized = true;
      withPage(({ setState }) => setState('maximized'));
    },
    restore() {
      Object.assign(state, { minimized: false, maximized: false });
      withPage(({ setState }) => setState('normal'));
    },
    close() {
      if (state.closed || isRefused(events.closing.emit)) return;
      closePage();
      end();
    },
    setIcon: (icon) => changeLook({ icon }),
    setTitleBarColor: (titleBarColor) => changeLook({ titleBarColor }),

    send(channel, message) {
      if (state.closed) throw new Error('The window has closed.');
      commands?.send(channel, message);
    },
    async run(script) {
      const opened = await open();
      await Promise.race([loading.promise, opened.session.ended]);
      return opened.run(script);
    },
    async capture() {
      const { session } = await open();
      const picture = { format: 'png', captureBeyondViewport: true } as const;
      const { data } = await session.send('Page.captureScreenshot', picture);
      return Buffer.from(data, 'base64');
    },
    readPlace: async () => (await page)?.readPlace(),
    giveUpPage() {
      const given = page;
      page = undefined;
      end();
      return given;
    },

    onReadyToShow: events.readyToShow.on,
    onLoaded: events.loaded.on,
    onLoadFailed: events.loadFailed.on,
    onClosing: events.closing.on,
    onClosed: events.closed.on,
    onCrashed: events.crashed.on,
    onUnresponsive: events.unresponsive.on,
    onResponsive: events.responsive.on,
    onConsole: events.console.on,
    onFocus: events.focus.on,
    onMessage: events.message.on,
  };
  return window;
}

/** Reads a colour such as "#070a0f". */
function rgba(color: string) {
  const [r = 255, g = 255, b = 255] = Buffer.from(color.slice(1), 'hex');
  return { r, g, b, a: 1 };
}
