import { randomBytes } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';

import type { WebSocket, WebSocketServer } from 'ws';

import { type FromMain, HEARTBEAT, MORE_FOLLOWS, type ToMain } from '#shared/bridge-messages';
import { APP_ORIGIN } from '#shared/page-address';

import type { AnswerCommand } from './command-port';
import type { CommandSender } from './desktop';

/** One window's socket, which carries its commands and events. */
export interface WindowSocket {
  /** Where the page's script connects. Whoever knows it speaks for the window. */
  readonly address: string;
  /** Sends an event; without a page that is connected it goes nowhere. */
  send(event: string, value: unknown): void;
  /** Characters that the page has not taken yet. */
  backlog(): number;
  /** Resolves to true once the page answers, and to false when none is connected. */
  heartbeat(): Promise<boolean>;
  close(): void;
}

export interface WindowSockets {
  /** Opens a socket on which only pages of `origin()` are heard, as `sender()`. */
  open(window: { origin(): string; sender(): Omit<CommandSender, 'signal'> }): WindowSocket;
  /** Takes over a request for a socket, or answers false when it belongs to no window. */
  connect(request: IncomingMessage, socket: Duplex, head: Buffer): boolean;
}

/** No text in Node is longer. */
const LARGEST_MESSAGE = 2 ** 29;

async function createSocketServer(): Promise<WebSocketServer> {
  const { WebSocketServer } = await import('ws');
  return new WebSocketServer({
    noServer: true,
    maxPayload: LARGEST_MESSAGE,
    perMessageDeflate: false,
    skipUTF8Validation: true,
  });
}

/** The page is asked about what it has taken each time that so much more is on its way. */
const ASK_EVERY = 64_000;

/** Counts what a page has not taken yet. Its socket does not tell: systems and browsers hold much. */
function createOutbox(socket: WebSocket) {
  /** For each question that is on its way, how much was sent before it. */
  const asked: number[] = [];
  let sent = 0;
  const ask = () => {
    asked.push(sent);
    sent = 0;
    socket.send(HEARTBEAT);
  };
  return {
    send(text: string) {
      socket.send(text);
      sent += text.length;
      if (sent >= ASK_EVERY) ask();
    },
    ask,
    onAnswer: () => void asked.shift(),
    backlog: () => asked.reduce((sum, length) => sum + length, sent),
  };
}

/** Puts long messages together, which come in pieces. */
function receiveMessages(
  socket: WebSocket,
  onHeartbeat: () => void,
  receive: (message: ToMain) => void,
): void {
  let begun = '';
  socket.on('message', (message) => {
    const piece = String(message);
    if (piece === HEARTBEAT) return onHeartbeat();
    const text = begun + piece.slice(1);
    const isWhole = !piece.startsWith(MORE_FOLLOWS);
    begun = isWhole ? '' : text;
    if (isWhole) receive(JSON.parse(text));
  });
}

export function createWindowSockets(answer: AnswerCommand): WindowSockets {
  const windows = new Map<string, { origin(): string; join(socket: WebSocket): void }>();
  let server: Promise<WebSocketServer> | undefined;

  return {
    open({ origin, sender }) {
      const path = `/commands/${randomBytes(32).toString('base64url')}`;
      let current: WebSocket | undefined;
      let outbox: ReturnType<typeof createOutbox> | undefined;
      let beat = (_answers: boolean): void => {};
      // It takes a moment, and the page will ask for it soon.
      server ??= createSocketServer();
      windows.set(path, {
        origin,
        join(socket) {
          current?.close();
          current = socket;
          const { send, onAnswer } = (outbox = createOutbox(socket));
          socket.on('error', () => socket.terminate());
          socket.on('message', () => beat(true));
          socket.on('close', () => beat(false));
          /** The commands that the page waits for. */
          const awaited = new Map<number, AbortController>();
          socket.on('close', () => awaited.forEach((command) => command.abort()));
          receiveMessages(socket, onAnswer, async (message) => {
            if ('givenUp' in message) return awaited.get(message.givenUp)?.abort();
            const command = new AbortController();
            awaited.set(message.id, command);
            const reply = await answer(message, { ...sender(), signal: command.signal });
            awaited.delete(message.id);
            send(reply);
          });
        },
      });
      return {
        address: APP_ORIGIN.replace('http', 'ws') + path,
        send: (event, value) => outbox?.send(JSON.stringify({ event, value } satisfies FromMain)),
        backlog: () => outbox?.backlog() ?? 0,
        heartbeat: () =>
          new Promise((resolve) => {
            if (!current || current.readyState !== current.OPEN) return resolve(false);
            beat = resolve;
            outbox?.ask();
          }),
        close() {
          windows.delete(path);
          current?.close();
        },
      };
    },

    connect(request, socket, head) {
      const window = windows.get(request.url ?? '');
      if (!window || request.headers.origin !== window.origin()) return false;
      void server?.then((opened) => opened.handleUpgrade(request, socket, head, window.join));
      return true;
    },
  };
}
