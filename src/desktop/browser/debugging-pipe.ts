import type { Readable, Writable } from 'node:stream';

import type { TargetInfo } from './protocol';
import { createSession, type Message, type Session, type SessionConnection } from './session';

export interface DebuggingPipe {
  /** The browser as a whole. */
  readonly browser: Session;
  /** Calls the listener with each page that the browser announces. */
  onPage(listener: (session: Session, info: TargetInfo) => void): void;
  /**
   * Ends the connection with a page until it is reattached. Its session lasts: what the page is
   * asked meanwhile, it hears then.
   */
  detach(pageId: string): void;
  reattach(pageId: string): void;
  /** Closes a page without asking it, also one that hangs. Its session ends at once. */
  close(pageId: string): void;
}

interface Page {
  readonly connection: SessionConnection;
  /** The name that the page has in messages, unless it is detached. */
  sessionId?: string;
  /** Whether it is to get a name again. */
  isAwaited?: boolean;
}

/** Carries JSON messages, each ended by a zero byte, to the browser and back. */
export function createDebuggingPipe(toBrowser: Writable, fromBrowser: Readable): DebuggingPipe {
  const write = (message: object) => void toBrowser.write(`${JSON.stringify(message)}\0`);
  const browser = createSession(write);
  const { on, tell } = browser.session;
  const pages = new Map<string, Page>();

  function endPage(targetId: string, what: 'page' | 'browser'): void {
    pages.get(targetId)?.connection.end(what);
    pages.delete(targetId);
  }
  on('Target.detachedFromTarget', ({ sessionId, targetId }) => {
    if (pages.get(targetId)?.sessionId === sessionId) endPage(targetId, 'page');
  });
  on('Target.targetDestroyed', ({ targetId }) => endPage(targetId, 'page'));
  on('Target.targetCrashed', ({ targetId }) => {
    if (pages.get(targetId)?.sessionId) return; // Its session hears of it, and can go on.
    endPage(targetId, 'browser');
    tell('Target.closeTarget', { targetId });
  });

  readMessages(fromBrowser, ({ sessionId, ...message }) => {
    const page = [...pages.values()].find((candidate) => candidate.sessionId === sessionId);
    (sessionId === undefined ? browser : page?.connection)?.receive(message);
  });
  toBrowser.on('error', () => {}); // The browser has gone; the end of `fromBrowser` says so too.
  fromBrowser.on('close', () => {
    browser.end('browser');
    for (const targetId of pages.keys()) endPage(targetId, 'browser');
  });

  function detach(targetId: string): void {
    const page = pages.get(targetId);
    if (!page) return;
    page.isAwaited = false;
    if (!page.sessionId) return;
    tell('Target.detachFromTarget', { sessionId: page.sessionId });
    page.sessionId = undefined;
    page.connection.pause();
  }

  return {
    browser: browser.session,
    onPage: (listener) =>
      on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        const known = pages.get(targetInfo.targetId);
        // It was detached again meanwhile. A connection that nobody hears would hold up the page.
        if (known?.isAwaited === false) return tell('Target.detachFromTarget', { sessionId });
        const page: Page = known ?? { connection: createSession(write) };
        page.sessionId = sessionId;
        page.isAwaited = false;
        pages.set(targetInfo.targetId, page);
        page.connection.resume(sessionId);
        if (!known) listener(page.connection.session, targetInfo);
      }),
    detach,
    reattach(targetId) {
      const page = pages.get(targetId);
      if (!page || page.sessionId) return;
      page.isAwaited = true;
      tell('Target.attachToTarget', { targetId, flatten: true });
    },
    close(targetId) {
      detach(targetId);
      tell('Target.closeTarget', { targetId });
      // It stays known until it has gone: a connection that is on its way is not that of a new page.
      pages.get(targetId)?.connection.end('page');
    },
  };
}

function readMessages(
  stream: Readable,
  receive: (message: Message & { sessionId?: string }) => void,
): void {
  let parts: Buffer[] = [];
  stream.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      const message = Buffer.concat([...parts, chunk.subarray(start, end)]).toString();
      parts = [];
      start = end + 1;
      receive(JSON.parse(message));
    }
    if (start < chunk.length) parts.push(chunk.subarray(start));
  });
}
