/*
 * Builds the fake from one maker per area, each holding its state in a plain object that its own
 * methods change. Calls from the application are recorded in arrays and fields; events go the
 * other way, from `play` through event sources to the listeners the application added. The areas
 * meet in two places: quitting the application closes the windows, and closing the last window
 * tells the application. Commands are looked up by channel, so a handler must be registered before
 * a test plays one.
 */
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { CommandChannel } from '#shared/channels';

import type {
  AppFolders,
  CommandSender,
  ConsoleLine,
  Desktop,
  DesktopNotification,
  DesktopWindow,
  DrawnImage,
  ImageFormat,
  MenuItem,
  MessageBoxOptions,
  OpenDialogOptions,
  PagePart,
  Refusable,
  SaveDialogOptions,
  SecondLaunch,
  SchemeRequest,
  WindowOptions,
} from './desktop';
import { createEventSource, isRefused } from './system/event-source';

/**
 * Taken from what the maker returns, so tests see the recording fields and `play`, which the
 * `Desktop` interface need not know.
 */
export type FakeDesktop = ReturnType<typeof createFakeDesktop>;
export type FakeWindow = ReturnType<typeof createFakeWindow>;

/**
 * A desktop in memory, for tests of the main process. It draws nothing and opens nothing: it
 * records what it was asked, and `play` takes the part of the system and the user. Members are
 * plain properties, so a test can replace or spy on any of them.
 */
export function createFakeDesktop(setup: { folders?: Partial<AppFolders> } = {}) {
  // `closeAllWindows` uses `windows`, which is declared only on the next line. That works because
  // the function is merely handed over here and first runs at a quit.
  const app = createFakeApp(setup.folders, closeAllWindows);
  const windows: FakeWindow[] = [];
  const commands = new Map<CommandChannel, Parameters<Desktop['commands']['handle']>[1]>();
  const pages = createFakePages();

  function closeAllWindows(): boolean {
    // A window that refuses does not spare the others: if the first of two refuses and the second
    // agrees, the second is closed and the answer is still false.
    for (const window of windows.filter(({ closed }) => !closed)) window.close();
    return windows.every(({ closed }) => closed);
  }

  const desktop = {
    app: app.app,
    windows: {
      /** Every window ever created, closed ones too. */
      created: windows,
      create(options: Partial<WindowOptions> = {}): FakeWindow {
        // Closed windows stay in the list, so its length only grows and an id is not given twice:
        // the first window gets 1, the next 2.
        const window = createFakeWindow(windows.length + 1, { ...aWindow, ...options });
        windows.push(window);
        // `close` sets `closed` before it tells its listeners, so the last window already counts
        // here. During a quit this event therefore comes before `willQuit`.
        window.onClosed(() => {
          if (windows.every(({ closed }) => closed)) app.play.allWindowsClosed();
        });
        return window;
      },
      all: (): FakeWindow[] => windows.filter(({ closed }) => !closed),
      focused: (): FakeWindow | undefined =>
        windows.find(({ closed, focused }) => focused && !closed),
      workArea: (): { width: number; height: number } | undefined => ({
        width: 1920,
        height: 1040,
      }),
      onFocus: createEventSource().on,
    },
    commands: {
      handle(channel, handler) {
        // A second handler would silently replace the first in a map, so it throws; `remove` has
        // to come before a new `handle`.
        if (commands.has(channel)) throw new Error(`"${channel}" has a handler already.`);
        commands.set(channel, handler);
      },
      remove: (channel) => void commands.delete(channel),
    } satisfies Desktop['commands'],
    pages: pages.pages,
    dialogs: createFakeDialogs(),
    system: createFakeSystem(),
    secureStorage: {
      ready: async () => {},
      available: () => true,
      // Hides nothing, but makes sealed data differ from the text, so a test notices when one is
      // taken for the other: `hi` becomes `sealed:6869`. Hex digits contain no colon, which lets
      // `decrypt` split at it.
      encrypt: (text: string): Uint8Array =>
        Buffer.from(`sealed:${Buffer.from(text).toString('hex')}`),
      decrypt(data: Uint8Array): string {
        const [mark, hex] = Buffer.from(data).toString().split(':');
        // Data without the mark throws, so a caller's handling of unreadable secrets can be tested
        // by passing in other bytes.
        if (mark !== 'sealed' || hex === undefined) throw new Error('This was not encrypted here.');
        return Buffer.from(hex, 'hex').toString();
      },
    },
    network: { proxyFor: async (_url: string): Promise<string | undefined> => undefined },
    ...createFakeMenus(),
    play: {
      ...app.play,
      ...pages.play,
      /** Calls a command as a window does, and answers what the window would receive. */
      async command(channel: CommandChannel, payload?: unknown, from?: Partial<CommandSender>) {
        const handler = commands.get(channel);
        if (!handler) throw new Error(`Nothing handles "${channel}".`);
        // Without a given window the first open one sends the command, and if none is open a new
        // one is created, which then shows up in `created`.
        const window = from?.window ?? desktop.windows.all()[0] ?? desktop.windows.create();
        // Asks whether `url` was given rather than whether it has a value, so a test can pass
        // undefined on purpose and not get the address of the application.
        const url = from && 'url' in from ? from.url : `${desktop.pages.origin}/`;
        // Nobody holds the controller of this signal, so it never aborts; a test of cancelling
        // passes its own.
        const signal = from?.signal ?? new AbortController().signal;
        return handler(payload, { window, url, signal });
      },
    },
  };
  // Checks the object against the interface without narrowing its type, so the extra members stay
  // visible to tests.
  return desktop satisfies Desktop;
}

const aWindow: WindowOptions = {
  width: 1200,
  height: 800,
  title: 'Orvane',
  background: '#ffffff',
  bridge: true,
};

function createFakeApp(folders: Partial<AppFolders> = {}, closeAllWindows: () => boolean) {
  // The process id keeps test processes that run at the same time apart. Only paths are put
  // together here; no folder is created.
  const root = join(tmpdir(), `orvane-fake-desktop-${process.pid}`);
  const secondInstance = createEventSource<SecondLaunch>();
  const openAddress = createEventSource<string>();
  const openPath = createEventSource<string>();
  const activate = createEventSource();
  const allWindowsClosed = createEventSource();
  const powerOff = createEventSource();
  const beforeQuit = createEventSource<Refusable>();
  const willQuit = createEventSource();

  const app = {
    packaged: false,
    executable: process.execPath,
    folder: process.cwd(),
    folders: {
      userData: join(root, 'user-data'),
      home: join(root, 'home'),
      documents: join(root, 'home/Documents'),
      temporary: join(root, 'temporary'),
      resources: join(root, 'resources'),
      ...folders,
    },
    identity: undefined as { name: string; id: string } | undefined,
    /** The code that the process ended with; a quit that nobody refused ends with 0. */
    ended: undefined as number | undefined,
    relaunched: false,
    broughtToFront: 0,
    setIdentity: (name: string, id: string) => void (app.identity = { name, id }),
    setUserDataFolder: (path: string) => void (app.folders.userData = path),
    ready: async () => {},
    windowUnderWay: async () => {},
    requestSingleInstance: async () => true,
    onSecondInstance: secondInstance.on,
    onOpenAddress: openAddress.on,
    onOpenPath: openPath.on,
    onActivate: activate.on,
    onAllWindowsClosed: allWindowsClosed.on,
    onPowerOff: powerOff.on,
    quit() {
      // Asks the application first: its refusal leaves the windows untouched. After the process
      // has ended, another quit does nothing.
      if (app.ended !== undefined || isRefused(beforeQuit.emit)) return;
      // One window that stays open stops the quit, though windows closed before it remain closed.
      if (!closeAllWindows()) return;
      willQuit.emit();
      // A listener of `willQuit` may have called `exit` already; its code stays, so `exit(3)`
      // there ends with 3 and not 0.
      app.ended ??= 0;
    },
    onBeforeQuit: beforeQuit.on,
    onWillQuit: willQuit.on,
    // Ends at once, without asking anybody or closing windows. The first code counts: after
    // `exit(1)`, `exit(0)` changes nothing.
    exit: (code: number) => void (app.ended ??= code),
    relaunch: () => void (app.relaunched = true),
    bringToFront: () => void app.broughtToFront++,
  };
  const play = {
    /** Somebody starts the application again. True when this instance took the launch over. */
    secondInstance: (launch: Omit<SecondLaunch, 'refuse'>): boolean =>
      !isRefused(({ refuse }) => secondInstance.emit({ ...launch, refuse })),
    openAddress: openAddress.emit,
    openPath: openPath.emit,
    activate: activate.emit,
    allWindowsClosed: allWindowsClosed.emit,
    powerOff: powerOff.emit,
  };
  return { app, play };
}

function createFakeWindow(id: number, options: WindowOptions) {
  const readyToShow = createEventSource();
  const loaded = createEventSource();
  const loadFailed = createEventSource<{ code: number; description: string; url: string }>();
  const closing = createEventSource<Refusable>();
  const closed = createEventSource();
  const crashed = createEventSource<{ reason: string }>();
  const unresponsive = createEventSource();
  const responsive = createEventSource();
  const consoleLine = createEventSource<ConsoleLine>();

  // The methods reach their state through this name and not through `this`, so they also work when
  // passed on alone, and a replaced member is used by the others.
  const window = {
    id,
    options,
    closed: false,
    visible: false,
    focused: false,
    minimized: false,
    maximized: false,
    /** The addresses it went to, the latest last. */
    loads: [] as string[],
    reloads: [] as { ignoreCache?: boolean }[],
    sent: [] as { channel: string; message: unknown }[],
    title: options.title,
    icon: undefined as string | undefined,
    titleBarColor: undefined as string | undefined,
    /** What a script that runs in the page answers. */
    answerScript: (_script: string): unknown => undefined,
    address: '',
    // Only records the address. No event follows by itself, so a test calls `play.loaded` or
    // `play.loadFailed` to say how it went.
    load(address: string) {
      window.address = address;
      window.loads.push(address);
    },
    reload: (how: { ignoreCache?: boolean } = {}) => void window.reloads.push(how),
    show({ focus = true }: { focus?: boolean } = {}) {
      window.visible = true;
      // Showing without focus does not take away a focus that the window already has.
      window.focused ||= focus;
    },
    hide: () => void Object.assign(window, { visible: false, focused: false }),
    focus: () => void (window.focused = true),
    minimize: () => void Object.assign(window, { minimized: true, focused: false }),
    maximize: () => void (window.maximized = true),
    restore: () => void Object.assign(window, { minimized: false, maximized: false }),
    close() {
      // Closing twice tells the listeners once, and a refusal leaves the state as it was.
      if (window.closed || isRefused(closing.emit)) return;
      // The state changes before the event, because listeners look at `closed` to learn whether
      // any window is left.
      Object.assign(window, { closed: true, visible: false, focused: false });
      closed.emit();
    },
    setTitle: (title: string) => void (window.title = title),
    setIcon: (dataUrl: string) => void (window.icon = dataUrl),
    setTitleBarColor: (color: string) => void (window.titleBarColor = color),
    send(channel: string, message: unknown) {
      // A late message to a closed window fails loudly, so the application has to check or stop
      // sending.
      if (window.closed) throw new Error('The window has closed.');
      window.sent.push({ channel, message });
    },
    backlog: 0,
    async run<Result>(script: string): Promise<Result> {
      // The answer goes through JSON, so the caller gets a copy holding plain data only. Undefined
      // becomes null first, as it has no JSON form and parsing it would throw.
      return JSON.parse(JSON.stringify(window.answerScript(script) ?? null));
    },
    capture: async () => new Uint8Array(),
    // Answers one empty image for each part, so a caller can still match images to parts by index.
    captureParts: async (_size: object, parts: readonly PagePart[]): Promise<Uint8Array[]> =>
      parts.map(() => new Uint8Array()),
    onReadyToShow: readyToShow.on,
    onLoaded: loaded.on,
    onLoadFailed: loadFailed.on,
    onClosing: closing.on,
    onClosed: closed.on,
    onCrashed: crashed.on,
    onUnresponsive: unresponsive.on,
    onResponsive: responsive.on,
    onConsole: consoleLine.on,
    play: {
      readyToShow: readyToShow.emit,
      loaded: loaded.emit,
      loadFailed: loadFailed.emit,
      crashed: crashed.emit,
      unresponsive: unresponsive.emit,
      responsive: responsive.emit,
      console: consoleLine.emit,
    },
  };
  return window satisfies DesktopWindow;
}

function createFakePages() {
  const externalLink = createEventSource<string>();
  const schemes = new Map<string, (request: SchemeRequest) => Promise<Response>>();
  // Until the application sets its own rules, headers stay as they are and each address may be
  // visited.
  let rewriteHeaders: (url: string, headers: Headers) => void = () => {};
  let mayNavigate: (url: string) => boolean = () => true;

  const pages = {
    origin: 'http://app.orvane.localhost',
    allowedDevices: [] as readonly 'microphone'[],
    setResponseHeaders: (rewrite: typeof rewriteHeaders) => void (rewriteHeaders = rewrite),
    allow: (devices: readonly 'microphone'[]) => void (pages.allowedDevices = devices),
    setNavigationRule: (allowed: typeof mayNavigate) => void (mayNavigate = allowed),
    onExternalLink: externalLink.on,
    // Serving the same scheme again replaces the earlier responder; the function returned takes
    // the scheme away.
    serveScheme(scheme: string, respond: (request: SchemeRequest) => Promise<Response>) {
      schemes.set(scheme, respond);
      return () => void schemes.delete(scheme);
    },
  };
  const play = {
    /** The headers that a page receives with a response. */
    responseHeaders(url: string, headers = new Headers()): Headers {
      // The rule changes the headers in place, so the object passed in is also the one returned.
      rewriteHeaders(url, headers);
      return headers;
    },
    /** A page goes to an address; false when the rule sends it outside. */
    navigate(url: string): boolean {
      const allowed = mayNavigate(url);
      // A refused address is not lost: it reaches the listeners of `onExternalLink`, which can
      // open it elsewhere.
      if (!allowed) externalLink.emit(url);
      return allowed;
    },
    /** A page requests an address of an internal scheme. */
    async request(url: string, headers = new Headers()): Promise<Response> {
      // The scheme is what stands before the first colon: `media:clip/1` is answered by what
      // serves `media`.
      const respond = schemes.get(url.slice(0, url.indexOf(':')));
      if (!respond) throw new Error(`Nothing serves ${url}.`);
      return respond({ url, headers, signal: new AbortController().signal });
    },
  };
  return { pages, play };
}

/** Cancels every dialog unless the test sets another answer. */
function createFakeDialogs() {
  const dialogs = {
    shown: [] as (
      | { kind: 'open'; options: OpenDialogOptions; parent?: DesktopWindow }
      | { kind: 'save'; options: SaveDialogOptions; parent?: DesktopWindow }
      | { kind: 'message'; options: MessageBoxOptions; parent?: DesktopWindow }
    )[],
    answerOpen: (_options: OpenDialogOptions): string[] => [],
    answerSave: (_options: SaveDialogOptions): string | undefined => undefined,
    // Without a cancel button the last one is pressed: for `Save` and `Cancel` that is index 1,
    // for a single `OK` index 0.
    answerMessage: (options: MessageBoxOptions): { button: number; checked?: boolean } => ({
      button: options.cancelButton ?? options.buttons.length - 1,
    }),
    async open(options: OpenDialogOptions, parent?: DesktopWindow) {
      // Recorded before the answer is made, so a dialog appears in `shown` even when the answer of
      // a test throws.
      dialogs.shown.push({ kind: 'open', options, parent });
      return dialogs.answerOpen(options);
    },
    async save(options: SaveDialogOptions, parent?: DesktopWindow) {
      dialogs.shown.push({ kind: 'save', options, parent });
      return dialogs.answerSave(options);
    },
    async message(options: MessageBoxOptions, parent?: DesktopWindow) {
      dialogs.shown.push({ kind: 'message', options, parent });
      // The default comes first, so an answer that leaves out `checked` means false and one that
      // names it wins.
      return { checked: false, ...dialogs.answerMessage(options) };
    },
    async alert(message: string, detail: string) {
      // Goes through `message`, so an alert is found in `shown` as a message of kind `error`.
      await dialogs.message({ kind: 'error', title: 'Orvane', message, detail, buttons: ['OK'] });
    },
  };
  return dialogs;
}

function createFakeSystem() {
  const themeChange = createEventSource();
  const system = {
    openedAddresses: [] as string[],
    openedPaths: [] as string[],
    revealed: [] as string[],
    trashed: [] as string[],
    clipboard: '',
    notifications: [] as DesktopNotification[],
    printed: [] as string[],
    prefersDark: false,
    openAddress: async (url: string) => void system.openedAddresses.push(url),
    openPath: async (path: string) => void system.openedPaths.push(path),
    revealFile: async (path: string) => void system.revealed.push(path),
    moveToTrash: async (path: string) => void system.trashed.push(path),
    writeClipboard: async (text: string) => void (system.clipboard = text),
    notify: async (notification: DesktopNotification) =>
      void system.notifications.push(notification),
    onThemeChange: themeChange.on,
    /** The user changes the colours of the system. */
    changeTheme(dark: boolean) {
      // Set before the event, so that a listener reading `prefersDark` finds the new value.
      system.prefersDark = dark;
      themeChange.emit();
    },
    captureScreen: async () => new Uint8Array(),
    // Hands back the very bytes it got, whatever the format, with a size of 1 by 1; tests cannot
    // rely on either for real images.
    redrawImage: async (data: Uint8Array, _format: ImageFormat): Promise<DrawnImage> => ({
      data,
      width: 1,
      height: 1,
    }),
    async printToPdf(html: string, _options?: { landscape?: boolean }) {
      system.printed.push(html);
      // Just the opening mark of a PDF, enough to recognise the kind but no document that opens.
      // The page to check is in `printed`.
      return new TextEncoder().encode('%PDF-1.7');
    },
  };
  return system;
}

/**
 * Derived from `install`, so it follows the interface; `NonNullable` is needed because a desktop
 * may have no menu bar.
 */
type MenuBarItem = Parameters<NonNullable<Desktop['menuBar']>['install']>[0];

function createFakeMenus() {
  const shortcuts = new Map<string, () => void>();
  const menuBar = {
    installed: undefined as MenuBarItem | undefined,
    install: (item: MenuBarItem) => void (menuBar.installed = item),
    remove: () => void (menuBar.installed = undefined),
  };
  const applicationMenu = {
    items: [] as readonly MenuItem[],
    set: (items: readonly MenuItem[]) => void (applicationMenu.items = items),
  };
  const globalShortcuts = {
    registered: shortcuts,
    async register(keys: string, run: () => void) {
      // A combination that is taken keeps its first action and answers false, which lets a test
      // try out a conflict by registering the keys beforehand.
      if (shortcuts.has(keys)) return false;
      shortcuts.set(keys, run);
      return true;
    },
    unregisterAll: () => shortcuts.clear(),
  };
  // The three are spread into the desktop, so these names must match its members. To press a
  // shortcut, a test takes its action from `registered` and runs it.
  return { menuBar, applicationMenu, globalShortcuts };
}
