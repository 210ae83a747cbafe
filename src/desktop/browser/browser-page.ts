import { setTimeout as delay } from 'node:timers/promises';

import type { Session } from './debugging-pipe';
import type { Methods, WindowBounds, WindowState } from './protocol';

/** One window of the browser, with the page in it. */
export interface BrowserPage {
  /** Names the page, and its main frame too. */
  readonly id: string;
  readonly session: Session;
  /**
   * Runs before any script of each page that the window opens, in place of the one set before.
   * Once this resolves it counts for the next page.
   */
  setStartScript(source: string): Promise<void>;
  /** Runs a script as if the user had just clicked, and returns its JSON value. */
  run<Result>(script: string): Promise<Result>;
  /** Gives the window a size and, where the system lets it, a place. */
  place(bounds: WindowBounds): void;
  setState(state: WindowState): void;
  readPlace(): Promise<Methods['Browser.getWindowForTarget'][1]['bounds']>;
  close(): void;
}

export function createBrowserPage(browser: Session, session: Session, id: string): BrowserPage {
  let startScript: Promise<{ identifier: string }> | undefined;
  let windowId: number | undefined;

  async function readWindow() {
    const window = await browser.send('Browser.getWindowForTarget', { targetId: id });
    windowId = window.windowId;
    return window;
  }

  async function setBounds(bounds: Methods['Browser.setWindowBounds'][0]['bounds']) {
    windowId ??= (await readWindow()).windowId;
    await browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async function place(bounds: WindowBounds) {
    if ((await readWindow()).bounds.windowState !== 'normal') {
      await setBounds({ windowState: 'normal' });
      // The system takes its time, and would put the window back to where it was before.
      for (let wait = 0; wait < 20; wait++) {
        await delay(10, undefined, { ref: false });
        if ((await readWindow()).bounds.windowState === 'normal') break;
      }
    }
    await setBounds(bounds);
  }

  return {
    id,
    session,
    async setStartScript(source) {
      const previous = startScript;
      startScript = session.send('Page.addScriptToEvaluateOnNewDocument', { source });
      startScript.catch(() => {});
      const old = await previous;
      if (old) session.tell('Page.removeScriptToEvaluateOnNewDocument', old);
      await startScript;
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
    place: (bounds) => void place(bounds).catch(() => {}),
    setState: (windowState) => void setBounds({ windowState }).catch(() => {}),
    readPlace: async () => (await readWindow()).bounds,
    close: () => browser.tell('Target.closeTarget', { targetId: id }),
  };
}
