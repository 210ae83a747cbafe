import { setTimeout as delay } from 'node:timers/promises';

import type { Subscribe } from '../desktop';
import { createEventSource } from '../system/event-source';
import { type BrowserPage, createBrowserPage } from './browser-page';
import { launchBrowser, type LaunchOptions, openAnotherWindow } from './launch';
import type { WindowBounds } from './protocol';
import type { Session } from './session';

export interface Browser {
  /** Starts the browser, unless it runs. Its first window opens with it and waits to be used. */
  start(): void;
  /** Opens a window with an empty page. */
  openPage(bounds: WindowBounds): Promise<BrowserPage>;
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

export function createBrowser({ launchOptions, authorize, onPopup }: Setup): Browser {
  const ended = createEventSource<string>();
  let running: Running | undefined;
  /** Receives the next page that the browser announces. */
  let claim: ((page: BrowserPage) => void) | undefined;
  let lastOpening: Promise<unknown> = Promise.resolve();

  function start(): Running {
    if (running) return running;
    const options = launchOptions();
    const pipe = launchBrowser(options);
    const session = pipe.browser;
    const failure = pipe.ended.then((lastWords) => {
      running = undefined;
      ended.emit(lastWords);
      throw new Error(`The browser has ended. ${lastWords}`);
    });
    failure.catch(() => {}); // Whoever waits for a page hears of it.

    const authorization = authorize(session);
    authorization.catch(() => {});
    pipe.onPage((pageSession, info) => {
      const page = createBrowserPage(pipe, pageSession, info, authorization);
      (claim ?? onPopup)(page);
      claim = undefined;
      pageSession.tell('Runtime.runIfWaitingForDebugger', {});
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

  async function openPage(bounds: WindowBounds): Promise<BrowserPage> {
    const browser = start();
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
    start: () => void start(),
    // A browser that has just lost its last window ends meanwhile, and starts again.
    openPage: (bounds) => inTurn(() => openPage(bounds).catch(() => openPage(bounds))),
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
