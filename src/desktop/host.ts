/*
 * Puts the desktop together: a local server answers the browser's requests, the browser shows the
 * windows, and the dialogs, printing and system services borrow both through a shared context.
 * `createDesktop` returns before the server listens, so `ready` has to be awaited before anything
 * opens a browser. Several closures name constants that are declared further down, such as
 * `browser` and `app`; they work because they are called only after those exist. Printing uses
 * browsers of its own, opened with the same rules.
 */
import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate as nextTurn, setTimeout as delay } from 'node:timers/promises';

import { APP_ORIGIN, SPLASH_PATH } from '#shared/page-address';

import { createApp } from './app';
import { createBrowserNetwork } from './browser-network';
import { type Browser, createBrowser } from './browser/browser';
import { announceDebuggingPort } from './browser/debugging-port';
import { createCommandPort } from './command-port';
import type { Desktop, Dialogs } from './desktop';
import { createHiddenPage } from './hidden-page';
import type { HostContext } from './host-context';
import { createHostDocuments } from './pages/host-documents';
import { type LoopbackServer, startLoopbackServer } from './pages/loopback-server';
import { createPages } from './pages/page-rules';
import { createPanels } from './panels';
import { authorizeBrowser, permitDevices } from './permissions';
import { createPrinter } from './print';
import { createDesktopSystem } from './system/desktop-system';
import { createEventSource } from './system/event-source';
import { createSecureStorage, systemKeyring } from './system/secure-storage';
import { showSystemAlert } from './system/system-alert';
import { createWindowSockets } from './window-sockets';
import { readPageScript } from './windows/page-script';
import { guardPopup } from './windows/popup-guard';
import { createWindowList } from './windows/window-list';
import { createGlobalShortcuts } from './x11/global-shortcuts';
import { dressFromThread } from './x11/threaded-dressing';
import { isXSession } from './x11/x-session';

const isOn = (name: string): boolean => process.env[name] === '1';
const isEndToEnd = isOn('ORVANE_E2E_TEST');
/**
 * These values are read once, when the module loads. Either variable makes the launch scripted,
 * with a headless browser and without X11 features or the keyring; only the end-to-end one opens
 * the debugging port as well.
 */
const isScripted = isEndToEnd || isOn('ORVANE_SMOKE_TEST');

/**
 * Draws the windows with the user's Chrome, Chromium or Edge. `folder` holds the application: its
 * sources and its build both lie two folders below.
 */
export function createDesktop(folder = join(import.meta.dirname, '../..')): Desktop {
  const resources = join(folder, 'dist/ui');
  const pageScript = readPageScript(join(folder, 'dist/app/bridge.js'));
  const documents = createHostDocuments();
  const commands = createCommandPort();
  const sockets = createWindowSockets(commands.answer);
  const pages = createPages(resources, (devices) => {
    // Without a session there is nobody to tell yet. `authorize` passes on the devices allowed so
    // far when one starts.
    if (browser.session) permitDevices(browser.session, devices);
  });

  // Stays undefined until the server listens, which is why its users check it first.
  let server: LoopbackServer | undefined;
  const serverStarts = startLoopbackServer({
    splash: readFileSync(join(folder, 'dist/app/splash.html'), 'utf8'),
    // The host's own documents are tried first; a request that matches none of them goes to the
    // application's pages.
    answer: async (request) => documents.find(request.host, request.path) ?? pages.answer(request),
    connect: sockets.connect,
    async renewCookies() {
      if (browser.session && server)
        await authorizeBrowser(browser.session, server).catch(() => {});
    },
  }).then((started) => (server = started));

  function openBrowser(dataFolder: () => string, isHidden: boolean, isDebugged = false): Browser {
    return createBrowser({
      // This is a function because the port is known only once the server has started, and the
      // data folder may still change after `createDesktop` returns.
      launchOptions() {
        const program = process.env['ORVANE_BROWSER'];
        if (!program || !server) throw new Error('The desktop is not ready.');
        return {
          program,
          dataFolder: dataFolder(),
          port: server.port,
          address: APP_ORIGIN + SPLASH_PATH,
          headless: isHidden,
          debuggingPort: isDebugged,
        };
      },
      async authorize(session) {
        // A new session knows nothing of permissions given to an earlier one, so it receives the
        // whole current list.
        permitDevices(session, pages.devices);
        if (server) await authorizeBrowser(session, server);
      },
      onPopup: (page) => guardPopup(page, pages, pageScript),
    });
  }

  /** Ubuntu's store closes all other folders to its Chromium, and gives it a /tmp of its own. */
  const storeFolder = process.env['ORVANE_BROWSER']?.includes('/snap/bin/')
    ? join(homedir(), 'snap/chromium/common')
    : undefined;
  // Worked out at each call, as `app` does not exist yet and its user data folder can still be
  // set.
  const dataFolder = () =>
    storeFolder ? join(storeFolder, 'orvane') : join(app.folders.userData, 'browser');
  const browser = openBrowser(dataFolder, isScripted, isEndToEnd);

  const themeChange = createEventSource();
  let prefersDark = false;
  const hasX11 = isXSession() && !isScripted;
  const dressing = hasX11
    ? dressFromThread(join(folder, 'dist/app/dressing-thread.js'))
    : undefined;
  const windows = createWindowList(
    { browser, dressing },
    {
      pages,
      sockets,
      pageScript,
      onState(state) {
        // A state may arrive without a change of theme, and then listeners hear nothing. The new
        // value is stored before the event goes out, so a listener that reads `prefersDark` finds
        // it.
        if (state.prefersDark === prefersDark) return;
        prefersDark = state.prefersDark;
        themeChange.emit();
      },
    },
  );

  const context: HostContext = {
    openPanel: createPanels({
      documents,
      createWindow: windows.createPanel,
      findWindow: windows.find,
    }),
    runHidden: createHiddenPage(browser, documents),
    print: createPrinter(
      (folder) => openBrowser(() => folder, true),
      documents,
      storeFolder ?? tmpdir(),
    ),
    // A getter, because a plain property would keep the value from the time the context was made.
    get prefersDark() {
      return prefersDark;
    },
    onThemeChange: themeChange.on,
  };
  let loadedDialogs: Promise<Omit<Dialogs, 'alert'>> | undefined;
  /** The dialogs load when the first one opens. */
  const dialogs = () =>
    (loadedDialogs ??= import('./dialogs/dialogs').then(({ createDialogs }) =>
      createDialogs(context, app.folders),
    ));

  const app = createApp({
    folder,
    resources,
    windows,
    async ready() {
      // Comes first, so that a missing browser or display is reported in words meant for the user
      // and not as a failed launch.
      requireWindows();
      if (!server) await serverStarts;
      const portFile = process.env['ORVANE_E2E_DEBUG_FILE'];
      if (isEndToEnd && portFile) void announceDebuggingPort(dataFolder(), portFile);
    },
    async windowUnderWay() {
      await nextTurn(); // In this one the browser starts.
      // Waits for the dressing thread, but no longer than 500 ms. Without a thread the race holds
      // undefined and ends at once. The timer does not keep the process alive.
      await Promise.race([dressing?.ready(), delay(500, undefined, { ref: false })]);
    },
  });

  return {
    app,
    windows,
    commands: commands.port,
    pages: pages.rules,
    dialogs: {
      open: async (...request) => (await dialogs()).open(...request),
      save: async (...request) => (await dialogs()).save(...request),
      message: async (...request) => (await dialogs()).message(...request),
      async alert(message, detail) {
        // The host's own dialog needs a browser that answers; the system's alert does not.
        if (!(await answers(browser))) return showSystemAlert(message, detail);
        const box = { kind: 'error', title: 'Orvane', message, detail, buttons: ['OK'] } as const;
        await (await dialogs()).message(box, windows.all()[0]);
      },
    },
    system: createDesktopSystem(context),
    // Nobody is there to unlock it for a scripted launch.
    secureStorage: createSecureStorage(
      isScripted ? () => Promise.reject(new Error('This launch is scripted.')) : systemKeyring,
    ),
    network: createBrowserNetwork(context, browser, serverStarts),
    globalShortcuts: hasX11 ? createGlobalShortcuts() : undefined,
  };
}

/** Whether the browser runs, and is not stuck. */
async function answers({ session }: Browser): Promise<boolean> {
  // A missing session counts as false at once, and so does a command that fails. A browser that is
  // stuck gives neither result, so the timer below decides after two seconds.
  const answer = session?.send('Browser.getVersion', {}).then(
    () => true,
    () => false,
  );
  return Promise.race([answer ?? false, delay(2000, false, { ref: false })]);
}

/** Fails with a sentence for the user where no window can ever open. */
function requireWindows(): void {
  const { DISPLAY, ORVANE_BROWSER, WAYLAND_DISPLAY } = process.env;
  if (!ORVANE_BROWSER) {
    throw new Error(
      'Orvane draws its windows with Chrome, Chromium or Edge. Install one of them and start again.',
    );
  }
  // On Linux either kind of display is enough, and a scripted launch draws nothing and needs
  // neither.
  if (process.platform !== 'linux' || isScripted || DISPLAY || WAYLAND_DISPLAY) return;
  throw new Error('Orvane needs a display for its windows: start it from a desktop session.');
}
