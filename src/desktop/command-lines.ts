import { randomBytes } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';

import type { WebSocket, WebSocketServer } from 'ws';

import { type Command, type FromMain, HEARTBEAT, MORE_FOLLOWS } from '#shared/bridge-messages';
import { messageOf } from '#shared/errors';
import { APP_ORIGIN } from '#shared/page-address';

import type { CommandPort, CommandSender } from './desktop';

type Handler = Parameters<CommandPort['handle']>[1];

/** One window's line for commands and events. */
export interface CommandLine {
  /** Where the page's script connects. Whoever knows it speaks for the window. */
  readonly address: string;
  /** Sends an event; without a page that is connected it goes nowhere. */
  send(event: string, value: unknown): void;
  /** Resolves to true once the page answers, and to false when none is connected. */
  heartbeat(): Promise<boolean>;
  close(): void;
}

export interface CommandLines {
  readonly port: CommandPort;
  /** Opens a line on which only pages of `origin()` are heard, as `sender()`. */
  open(window: { origin(): string; sender(): CommandSender }): CommandLine;
  /** Takes over a request for a socket, or answers false when it belongs to no line. */
  connect(request: IncomingMessage, socket: Duplex, head: Buffer): boolean;
}

const write = (message: FromMain): string => JSON.stringify(message);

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

/** Puts long commands together, which come in pieces. */
function receiveCommands(socket: WebSocket, receive: (command: Command) => void): void {
  let begun = '';
  socket.on('message', (message) => {
    const piece = String(message);
    if (piece === HEARTBEAT) return;
    const text = begun + piece.slice(1);
    const isWhole = !piece.startsWith(MORE_FOLLOWS);
    begun = isWhole ? '' : text;
    if (isWhole) receive(JSON.parse(text));
  });
}

export function createCommandLines(): CommandLines {
  const handlers = new Map<string, Handler>();
  const lines = new Map<string, { origin(): string; join(socket: WebSocket): void }>();
  let sockets: Promise<WebSocketServer> | undefined;

  async function answer({ id, channel, payload }: Command, sender: CommandSender): Promise<string> {
    try {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`Nothing answers "${channel}" now.`);
      return write({ id, value: await handler(payload, sender) });
    } catch (error) {
      return write({ id, failure: messageOf(error) });
    }
  }

  return {
    port: {
      handle(channel, handler) {
        if (handlers.has(channel)) throw new Error(`"${channel}" has a handler already.`);
        handlers.set(channel, handler);
      },
      remove: (channel) => void handlers.delete(channel),
    },

    open({ origin, sender }) {
      const path = `/commands/${randomBytes(32).toString('base64url')}`;
      let current: WebSocket | undefined;
      let beat = (_answers: boolean): void => {};
      // It takes a moment, and the page will ask for it soon.
      sockets ??= createSocketServer();
      lines.set(path, {
        origin,
        join(socket) {
          current?.close();
          current = socket;
          socket.on('error', () => socket.terminate());
          socket.on('message', () => beat(true));
          socket.on('close', () => beat(false));
          receiveCommands(socket, async (command) => socket.send(await answer(command, sender())));
        },
      });
      return {
        address: APP_ORIGIN.replace('http', 'ws') + path,
        send: (event, value) => current?.send(write({ event, value })),
        heartbeat: () =>
          new Promise((resolve) => {
            if (!current || current.readyState !== current.OPEN) return resolve(false);
            beat = resolve;
            current.send(HEARTBEAT);
          }),
        close() {
          lines.delete(path);
          current?.close();
        },
      };
    },

    connect(request, socket, head) {
      const line = lines.get(request.url ?? '');
      if (!line || request.headers.origin !== line.origin()) return false;
      void sockets?.then((server) => server.handleUpgrade(request, socket, head, line.join));
      return true;
    },
  };
}
