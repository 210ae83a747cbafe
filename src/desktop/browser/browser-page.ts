import { setTimeout as delay } from 'node:timers/promises';

import { SPLASH_PATH } from '#shared/page-address';

import type { DebuggingPipe } from './debugging-pipe';
import type { Methods, Place, TargetInfo, WindowBounds, WindowState } from './protocol';
import type { Session } from './session';

/** One window of the browser, with the page in it. */
export interface BrowserPage {
  /** Names the page, and its main frame too. */
  readonly id: string;
  /** Whether another page has opened it. */
  readonly hasOpener: boolean;
  /** The address that it opened with by itself. All others begin empty. */
  readonly shown: string | undefined;
  readonly session: Session;
  /** Runs before any script of the pages to come, in place of the one set before. */
  setStartScript(source: string): void;
  /** Resolves once the page has answered, with what went wrong if anything did. */
  navigate(url: string): Promise<{
    readonly errorText?: string;
    /** The address lies in the page that is open already. */
    readonly isHere?: boolean;
  }>;
  /** Runs a script as if the user had just clicked, and returns its JSON value. */
  run<Result>(script: string): Promise<Result>;
  /** Gives the window a size and, where the system lets it, a place. */
  place(bounds: WindowBounds): void;
  setState(state: WindowState): void;
  /** Maximizes the window. Where no window manager does that, it gets the bounds of the area. */
  fill(area: () => WindowBounds | undefined): void;
  readPlace(): Promise<Place>;
  close(): void;
  /** Ends the connection with the page until it is reattached; the session waits meanwhile. */
  detach(): void;
  reattach(): void;
}

interface Beginning {
  /** Resolves once the browser may load the application's pages. */
  readonly authorization: Promise<void>;
  readonly shown: string | undefined;
}

/** Answers false on a page that is not there yet. */
const leaveSplash = (url: string): string =>
  `location.pathname === '${SPLASH_PATH}' && document.readyState === 'complete' && (location.replace(${JSON.stringify(url)}), true)`;

export function createBrowserPage(
  { browser, detach, reattach, close }: DebuggingPipe,
  session: Session,
  { targetId: id, openerId }: TargetInfo,
  { authorization, shown }: Beginning,
): BrowserPage {
  let startScript: Promise<{ identifier: string }> | undefined;
  let isAtSplash = shown !== undefined;
  let windowId: number | undefined;
  let lastChange: Promise<unknown> = Promise.resolve();

  /** Changes the window once the change before has been made. */
  function change(make: () => Promise<void>): void {
    lastChange = lastChange.then(make).catch(() => {});
  }

  async function readWindow() {
    const window = await browser.send('Browser.getWindowForTarget', { targetId: id });
    windowId = window.windowId;
    return window;
  }

  async function setBounds(bounds: Methods['Browser.setWindowBounds'][0]['bounds']) {
    windowId ??= (await readWindow()).windowId;
    await browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  /** Answers whether the window got there: the system takes its time, or does nothing at all. */
  async function reachState(windowState: WindowState, patienceMs: number): Promise<boolean> {
    await setBounds({ windowState });
    for (let waited = 0; waited < patienceMs; waited += 10) {
      await delay(10, undefined, { ref: false });
      if ((await readWindow()).bounds.windowState === windowState) return true;
    }
    return false;
  }

  async function place(bounds: WindowBounds) {
    // It would be put back to where it was before.
    if ((await readWindow()).bounds.windowState !== 'normal') await reachState('normal', 200);
    await setBounds(bounds);
  }

  async function fill(area: () => WindowBounds | undefined) {
    if (await reachState('maximized', 300)) return;
    const bounds = area();
    if (bounds) await setBounds(bounds);
  }

  const page: BrowserPage = {
    id,
    hasOpener: openerId !== undefined,
    shown,
    session,
    setStartScript(source) {
      startScript?.then(
        (previous) => session.tell('Page.removeScriptToEvaluateOnNewDocument', previous),
        () => {},
      );
      startScript = session.send('Page.addScriptToEvaluateOnNewDocument', { source });
      startScript.catch(() => {});
    },
    async navigate(url) {
      await authorization;
      await startScript?.catch(() => {}); // A page that has crashed keeps the one before.
      // Sent from outside, the browser writes the address into the title until the page is there.
      const goesItself = isAtSplash && (await page.run(leaveSplash(url)).catch(() => false));
      isAtSplash = false;
      if (goesItself) return {};
      const { errorText, loaderId } = await session.send('Page.navigate', { url });
      return { errorText, isHere: !errorText && loaderId === undefined };
    },
    async run(script) {
      const { result, exceptionDetails: failure } = await session.send('Runtime.evaluate', {
        expression: script,
        returnByValue: true,
        awaitPromise: true,
        userGesture: true,
      });
      if (failure) throw new Error(failure.exception?.description ?? failure.text);
      return result.value;
    },
    place: (bounds) => change(() => place(bounds)),
    setState: (windowState) => change(() => setBounds({ windowState })),
    fill: (area) => change(() => fill(area)),
    readPlace: async () => (await readWindow()).bounds,
    close: () => close(id),
    detach() {
      startScript = undefined; // The page forgets it.
      detach(id);
    },
    reattach: () => reattach(id),
  };
  return page;
}
