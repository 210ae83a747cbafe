import type { Readable, Writable } from 'node:stream';

import type { Events, Methods } from './protocol';

type Method = keyof Methods;
type EventName = keyof Events;

/** Speaks with one page of the browser, or with the browser as a whole. */
export interface Session {
  send<Name extends Method>(name: Name, params: Methods[Name][0]): Promise<Methods[Name][1]>;
  /** Sends without waiting. It can fail only because the page has gone, and then nothing is left to do. */
  tell<Name extends Method>(name: Name, params: Methods[Name][0]): void;
  on<Name extends EventName>(name: Name, listener: (params: Events[Name]) => void): void;
  /** Removes all listeners, for somebody else to take over. */
  release(): void;
  /** Resolves when the page has closed, alone or because the whole browser has ended. */
  readonly ended: Promise<'page' | 'browser'>;
}

export interface DebuggingPipe {
  /** The browser as a whole. */
  readonly browser: Session;
  /** The page behind a session that the browser has announced. */
  session(id: string): Session;
}

interface Waiting {
  readonly name: string;
  resolve(answer: never): void;
  reject(reason: Error): void;
}

interface OpenSession {
  receive(event: string, params: never): void;
  end(what: 'page' | 'browser'): void;
}

interface Message {
  readonly id?: number;
  readonly method?: string;
  readonly sessionId?: string;
  readonly params?: never;
  readonly result?: never;
  readonly error?: { readonly message: string };
}

/** Carries JSON messages, each ended by a zero byte, to the browser and back. */
export function createDebuggingPipe(toBrowser: Writable, fromBrowser: Readable): DebuggingPipe {
  const waiting = new Map<number, Waiting>();
  /** The browser as a whole is the session without a name. */
  const sessions = new Map<string, OpenSession>();
  let lastId = 0;

  function session(sessionId?: string): Session {
    const listeners = new Map<string, ((params: never) => void)[]>();
    const { promise: ended, resolve: end } = Promise.withResolvers<'page' | 'browser'>();
    sessions.set(sessionId ?? '', {
      receive: (event, params) => listeners.get(event)?.forEach((listener) => listener(params)),
      end,
    });
    const send: Session['send'] = (name, params) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        waiting.set(id, { name, resolve, reject });
        toBrowser.write(`${JSON.stringify({ id, method: name, params, sessionId })}\0`);
      });
    return {
      send,
      tell: (name, params) => void send(name, params).catch(() => {}),
      on: (name, listener) => void listeners.set(name, [...(listeners.get(name) ?? []), listener]),
      release: () => listeners.clear(),
      ended,
    };
  }

  const browser = session();
  browser.on('Target.detachedFromTarget', ({ sessionId }) => {
    sessions.get(sessionId)?.end('page');
    sessions.delete(sessionId);
  });

  readMessages(fromBrowser, ({ id, method, sessionId, params, result, error }) => {
    if (method !== undefined && params !== undefined) {
      sessions.get(sessionId ?? '')?.receive(method, params);
    }
    const request = id === undefined ? undefined : waiting.get(id);
    if (id === undefined || !request) return;
    waiting.delete(id);
    if (error) request.reject(new Error(`${request.name}: ${error.message}`));
    else if (result !== undefined) request.resolve(result);
  });
  toBrowser.on('error', () => {}); // The browser has gone; the end of `fromBrowser` says so too.
  fromBrowser.on('close', () => {
    for (const { name, reject } of waiting.values()) {
      reject(new Error(`${name}: the browser has ended.`));
    }
    waiting.clear();
    for (const { end } of sessions.values()) end('browser');
    sessions.clear();
  });
  return { browser, session };
}

function readMessages(stream: Readable, receive: (message: Message) => void): void {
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
