import type { Events, Methods } from './protocol';

type Method = keyof Methods;
type EventName = keyof Events;

/** Speaks with one page of the browser, or with the browser as a whole. */
export interface Session {
  send<Name extends Method>(name: Name, params: Methods[Name][0]): Promise<Methods[Name][1]>;
  /** Sends without waiting. It can fail only because the page has gone, and then nothing is left to do. */
  tell<Name extends Method>(name: Name, params: Methods[Name][0]): void;
  on<Name extends EventName>(name: Name, listener: (params: Events[Name]) => void): void;
  /** Makes a setting now, and again whenever the session resumes, because the page has forgotten it. */
  keep(setting: () => void): void;
  /** Removes all listeners and settings, for somebody else to take over. */
  release(): void;
  /** Resolves when the page has closed, alone or because the whole browser has ended. */
  readonly ended: Promise<'page' | 'browser'>;
}

/** The end of a session at which messages come in and go out. */
export interface SessionConnection {
  readonly session: Session;
  receive(message: Message): void;
  /** Gives up what the page has been asked, and keeps back what it is asked next. */
  pause(): void;
  /** Goes on under a new name. */
  resume(name: string): void;
  end(what: 'page' | 'browser'): void;
}

export interface Message {
  readonly id?: number;
  readonly method?: string;
  readonly params?: never;
  readonly result?: never;
  readonly error?: { readonly message: string };
}

interface Waiting {
  readonly name: string;
  resolve(answer: never): void;
  reject(reason: Error): void;
}

/** A page that has crashed answers nothing until it has gone on to another one. */
const CRASHED = 'the page has crashed.';
const LEADS_ON = new Set<Method>(['Page.navigate', 'Page.reload']);

/** No two sessions use the same one: the browser does not always say to which an answer belongs. */
let lastId = 0;

export function createSession(write: (message: object) => void): SessionConnection {
  const listeners = new Map<string, ((params: never) => void)[]>();
  const waiting = new Map<number, Waiting>();
  const { promise: ended, resolve: resolveEnded } = Promise.withResolvers<'page' | 'browser'>();
  let settings: (() => void)[] = [];
  let sessionId: string | undefined;
  let keptBack: object[] | undefined;
  let lastWords: string | undefined;
  let hasCrashed = false;

  function post(message: object): void {
    if (keptBack) keptBack.push(message);
    else write({ ...message, sessionId });
  }

  function giveUp(reason: string): void {
    for (const { name, reject } of waiting.values()) reject(new Error(`${name}: ${reason}`));
    waiting.clear();
  }

  const session: Session = {
    send: (name, params) =>
      new Promise((resolve, reject) => {
        if (lastWords) return reject(new Error(`${name}: ${lastWords}`));
        if (hasCrashed && !LEADS_ON.has(name)) return reject(new Error(`${name}: ${CRASHED}`));
        const id = ++lastId;
        waiting.set(id, { name, resolve, reject });
        post({ id, method: name, params });
      }),
    tell: (name, params) => void session.send(name, params).catch(() => {}),
    on: (name, listener) => void listeners.set(name, [...(listeners.get(name) ?? []), listener]),
    keep(setting) {
      settings.push(setting);
      setting();
    },
    release() {
      listeners.clear();
      settings = [];
    },
    ended,
  };

  return {
    session,
    receive({ id, method, params, result, error }) {
      hasCrashed = method === 'Inspector.targetCrashed';
      if (hasCrashed) giveUp(CRASHED);
      if (method !== undefined && params !== undefined) {
        listeners.get(method)?.forEach((listener) => listener(params));
      }
      const request = id === undefined ? undefined : waiting.get(id);
      if (id === undefined || !request) return;
      waiting.delete(id);
      if (error) request.reject(new Error(`${request.name}: ${error.message}`));
      else if (result !== undefined) request.resolve(result);
    },
    pause() {
      giveUp('the page does not answer.');
      keptBack = [];
    },
    resume(name) {
      const messages = keptBack ?? [];
      keptBack = undefined;
      sessionId = name;
      settings.forEach((make) => make());
      messages.forEach(post);
    },
    end(what) {
      lastWords = `the ${what} has ended.`;
      giveUp(lastWords);
      resolveEnded(what);
    },
  };
}
