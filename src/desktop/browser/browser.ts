import { setTimeout as delay } from 'node:timers/promises';

import type { Subscribe } from '../desktop';
import { createEventSource } from '../system/event-source';
import { type BrowserPage, createBrowserPage } from './browser-page';
import { launchBrowser, type LaunchOptions, openAnotherWindow } from './launch';
import type { WindowBounds } from './protocol';
import type { Session } from './session';

export interface Browser {
  /**
   * Opens a window with an empty page. A browser that does not run starts for it, with a window that
   * shows the splash at this address.
   */
  openPage(bounds: WindowBounds, splash?: string): Promise<BrowserPage>;
  /** Opens an empty page that nobody sees. It cannot start the browser, which would show a window. */
  openHiddenPage(): Promise<BrowserPage>;
  /** The browser as a whole, while it runs. */
  readonly session: Session | undefined;
  /** The browser has ended, with what it said last. */
  readonly onEnded: Subscribe<string>;
}

interface Setup {
  launchOptions(): LaunchOptions;
  /** Lets a browser that has just started load pages of the application. */
  authorize(browser: Session): Promise<void>;
  /** A window that nobody here has opened, before anything of it loads. */
  onPopup(page: BrowserPage): void;
}

interface Running {
  readonly options: LaunchOptions;
  readonly session: Session;
  /** Never resolves: it rejects when the browser has ended. */
  readonly failure: Promise<never>;
  /** The window that came with the browser, until somebody uses it. */
  first: Promise<BrowserPage> | undefined;
  /** The pages that can open another window. */
  readonly openers: Set<BrowserPage>;
}

/** A page that does not open another window within this time hangs. */
const PATIENCE_MS = 1000;

/** So does a browser that has started and shows no window: even a busy machine is quicker. */
const START_PATIENCE_MS = 20_000;

export function createBrowser({ launchOptions, authorize, onPopup }: Setup): Browser {
  const ended = createEventSource<string>();
  let running: Running | undefined;
  /** Receives the next page that the browser announces. */
  let claim: ((page: BrowserPage) => void) | undefined;
  let lastOpening: Promise<unknown> = Promise.resolve();

  function start(splash?: string): Running {
    if (running) return running;
    const standard = launchOptions();
    const options = { ...standard, address: splash ?? standard.address };
    const pipe = launchBrowser(options);
    const session = pipe.browser;
    let hangs = false;
    const patience = setTimeout(() => {
      hangs = true;
      pipe.kill();
    }, START_PATIENCE_MS).unref();
    const failure = pipe.ended.then((lastWords) => {
      clearTimeout(patience);
      running = undefined;
      ended.emit(lastWords);
      if (hangs) throw new Error(`${options.program} started but did not open a window.`);
      throw new Error(`${options.program} has ended. ${lastWords}`);
    });
    failure.catch(() => {}); // Whoever waits for a page hears of it.

    const authorization = authorize(session);
    authorization.catch(() => {});
    let shown: string | undefined = options.address;
    pipe.onPage((pageSession, info) => {
      clearTimeout(patience);
      const page = createBrowserPage(pipe, pageSession, info, { authorization, shown });
      shown = undefined;
      (claim ?? onPopup)(page);
      claim = undefined;
      // Whoever has waited for the page prepares it first.
      setImmediate(() => pageSession.tell('Runtime.runIfWaitingForDebugger', {}));
    });
    running = { options, session, failure, first: undefined, openers: new Set() };
    running.first = announcedPage(running);
    running.first.catch(() => {});
    const filter = [{ type: 'page' }] as const;
    session.tell('Target.setDiscoverTargets', { discover: true, filter });
    session.tell('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter,
    });
    return running;
  }

  function announcedPage({ failure }: Running): Promise<BrowserPage> {
    return Promise.race([new Promise<BrowserPage>((resolve) => (claim = resolve)), failure]);
  }

  async function openWindow(browser: Running, bounds: WindowBounds): Promise<BrowserPage> {
    const { session, options, openers } = browser;
    const page = announcedPage(browser);
    const [opener] = openers;
    if (!opener) {
      // Without a window the browser ends, if not by itself: the next one brings a window along.
      session.tell('Browser.close', {});
    } else if (options.headless) {
      session.tell('Target.createTarget', { url: 'about:blank', newWindow: true });
    } else {
      opener.run(openingScript(bounds)).catch(() => {});
      const opens = page.then(() => true);
      const hangs = delay(PATIENCE_MS, false, { ref: false });
      if (await Promise.race([opens, hangs])) return page;
      openAnotherWindow(options);
      // The next window is opened by another page, if there is one.
      openers.delete(opener);
      openers.add(opener);
    }
    return page;
  }

  /** Runs one opening after the other, so that everybody gets the page of his own. */
  function inTurn(open: () => Promise<BrowserPage>): Promise<BrowserPage> {
    const opening = lastOpening.then(open, open);
    lastOpening = opening;
    return opening;
  }

  async function openPage(bounds: WindowBounds, splash?: string): Promise<BrowserPage> {
    const browser = start(splash);
    const { first, openers } = browser;
    browser.first = undefined;
    const page = await (first ?? openWindow(browser, bounds));
    openers.add(page);
    void page.session.ended.then(async () => {
      openers.delete(page);
      await lastOpening.catch(() => {});
      // Not every system does it by itself.
      if (openers.size === 0) browser.session.tell('Browser.close', {});
    });
    return page;
  }

  return {
    // A browser that has just lost its last window ends meanwhile, and starts again.
    openPage: (bounds, splash) =>
      inTurn(() => openPage(bounds, splash).catch(() => openPage(bounds, splash))),
    openHiddenPage: () =>
      inTurn(async () => {
        if (!running) throw new Error('The browser does not run.');
        const browser = running;
        const { session, first } = browser;
        await first;
        const hidden = { url: 'about:blank', hidden: true } as const;
        const { targetId } = await session.send('Target.createTarget', hidden);
        const page = announcedPage(browser);
        session.tell('Target.attachToTarget', { targetId, flatten: true });
        return page;
      }),
    get session() {
      return running?.session;
    },
    onEnded: ended.on,
  };
}

/** A plain popup of an application window has no address bar either. */
function openingScript(bounds: WindowBounds): string {
  const place = Object.entries(bounds).map(([name, value]) => `${name}=${value}`);
  return `void window.open('', '_blank', 'noopener,popup,${place.join()}')`;
}
