import {
  type FromMain,
  HEARTBEAT,
  LAST_PIECE,
  MORE_FOLLOWS,
  type ToMain,
} from '#shared/bridge-messages';

export interface Connection {
  /**
   * Resolves to the answer of the main process; rejects when it cannot give one. The signal tells it
   * that nobody waits for the answer any more, so that it can stop.
   */
  invoke(channel: string, payload: unknown, signal?: AbortSignal): Promise<unknown>;
  on(channel: string, listener: (event: unknown) => void): () => void;
}

const RECONNECT_MS = 250;

/** The browser takes several times as long to send a long text at once. */
const PIECE_LENGTH = 2 ** 15;

interface Waiting {
  resolve(answer: unknown): void;
  reject(reason: Error): void;
}

/** Opens the window's socket, and opens it again should it ever break. */
export function connect(address: string): Connection {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<(event: unknown) => void>>();
  /** What was sent before the socket was open. */
  let early: string[] = [];
  let lastId = 0;
  let socket = open();

  function open(): WebSocket {
    const opening = new WebSocket(address);
    opening.onopen = () => {
      for (const message of early) sendInPieces(opening, message);
      early = [];
    };
    opening.onmessage = ({ data }) => {
      if (data === HEARTBEAT) opening.send(HEARTBEAT);
      else receive(JSON.parse(data));
    };
    opening.onclose = () => {
      for (const { reject } of waiting.values()) reject(new Error('Orvane did not answer.'));
      waiting.clear();
      early = [];
      setTimeout(() => (socket = open()), RECONNECT_MS);
    };
    return opening;
  }

  function receive(message: FromMain): void {
    if ('event' in message) {
      // A copy: whoever subscribes meanwhile hears the next event, not this one.
      Array.from(listeners.get(message.event) ?? []).forEach((listener) => listener(message.value));
      return;
    }
    const command = waiting.get(message.id);
    waiting.delete(message.id);
    if ('failure' in message) command?.reject(new Error(message.failure));
    else command?.resolve(message.value);
  }

  function send(message: ToMain): void {
    const text = JSON.stringify(message);
    if (socket.readyState === WebSocket.OPEN) sendInPieces(socket, text);
    else early.push(text);
  }

  return {
    invoke: (channel, payload, signal) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        send({ id, channel, payload });
        waiting.set(id, { resolve, reject });
        const giveUp = () => waiting.has(id) && send({ givenUp: id });
        signal?.addEventListener('abort', giveUp, { once: true });
      }),
    on(channel, listener) {
      // A wrapper of its own lets one listener subscribe twice.
      const entry = (event: unknown) => listener(event);
      const entries = listeners.get(channel) ?? new Set();
      listeners.set(channel, entries.add(entry));
      return () => void entries.delete(entry);
    },
  };
}

function sendInPieces(socket: WebSocket, text: string): void {
  let start = 0;
  for (let end = PIECE_LENGTH; end < text.length; end = start + PIECE_LENGTH) {
    // A character that takes two places stays whole.
    if ((text.codePointAt(end - 1) ?? 0) > 0xffff) end--;
    socket.send(MORE_FOLLOWS + text.slice(start, end));
    start = end;
  }
  socket.send(LAST_PIECE + text.slice(start));
}
