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
    try {
      windowId ??= (await readWindow()).windowId;
      await browser.send('Browser.setWindowBounds', { windowId, bounds });
    } catch {
      // The window has gone, or its system lets nobody place it.
    }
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
    place: (bounds) => void setBounds(bounds),
    setState: (windowState) => void setBounds({ windowState }),
    readPlace: async () => (await readWindow()).bounds,
    close: () => browser.tell('Target.closeTarget', { targetId: id }),
  };
}
