import { once } from 'node:events';
import type { ServerResponse } from 'node:http';
import { setTimeout as delay } from 'node:timers/promises';

import {
  frame,
  type ChatRequest,
  type StopReason,
  type Usage,
  type WireFormat,
} from './wire-formats';

/** What the server answers to one chat. */
export interface ChatReply {
  /** Several texts are the pieces of a stream. */
  readonly text?: string | readonly string[];
  /** Counted from the texts unless it is given; null tells no numbers. */
  readonly usage?: Usage | null;
  /** The time before each piece. */
  readonly pauseMs?: number;
  /** Refuses the chat with this status. */
  readonly status?: number;
  /** The header that goes with a refusal. */
  readonly retryAfter?: string;
  /** The message of a refusal or of an error inside the answer. */
  readonly error?: string;
  /** The length of the message of a refusal, if it is to be longer. */
  readonly errorBytes?: number;
  /** Sends whoever asks to this address. */
  readonly redirectTo?: string;
  /**
   * What follows the text in place of a good end: an error object, a lost connection, nothing, an
   * answer that ends in the middle, or another reason to stop.
   */
  readonly ending?: 'error' | 'break' | 'silence' | 'half' | Exclude<StopReason, 'stop'>;
}

/** Time for the client to see the last piece before it sees the connection go. */
const BREAK_DELAY_MS = 20;

export async function sendChatReply(
  response: ServerResponse,
  format: WireFormat,
  chat: ChatRequest,
  reply: ChatReply,
): Promise<void> {
  const { text = [], pauseMs = 0, ending, error = 'The model is overloaded' } = reply;
  const pieces = typeof text === 'string' ? [text] : text;
  const usage = reply.usage === undefined ? countTokens(chat, pieces) : reply.usage;

  const reason = ending === 'limit' || ending === 'refusal' ? ending : 'stop';

  if (reply.redirectTo) {
    response.writeHead(reply.status ?? 307, { location: reply.redirectTo }).end();
  } else if (reply.status) {
    if (reply.retryAfter) response.setHeader('retry-after', reply.retryAfter);
    if (reply.errorBytes) await sendFlood(response, reply.status, reply.errorBytes);
    else sendJson(response, format.error(error, reply.status), reply.status);
  } else if (chat.streamed) {
    const send = (events: readonly unknown[]) =>
      events.forEach((event) => response.write(frame(event, format)));
    response.writeHead(200, { 'content-type': format.streamType }).flushHeaders();
    send(format.opening?.(usage) ?? []);
    for (const piece of pieces) {
      if (pauseMs > 0) await delay(pauseMs);
      send([format.piece(piece)]);
    }
    if (ending === 'break') await breakOff(response);
    if (ending === 'error') send([format.error(error, 'overloaded')]);
    if (!ending || reason !== 'stop') send(format.closing(usage, reason));
    if (ending !== 'silence') response.end();
  } else {
    await delay(pauseMs * pieces.length);
    if (ending === 'break') await breakOff(response);
    if (ending === 'error') sendJson(response, format.error(error, 'overloaded'));
    const whole = JSON.stringify(format.reply(pieces.join(''), usage, chat.model, reason));
    if (ending === 'half') response.end(whole.slice(0, whole.length / 2));
    if (!ending || reason !== 'stop') response.end(whole);
  }
}

/** As fast as the client reads. */
async function sendFlood(response: ServerResponse, status: number, bytes: number): Promise<void> {
  response.writeHead(status);
  const piece = Buffer.alloc(1_000_000, 'x');
  for (let sent = 0; sent < bytes && !response.destroyed; sent += piece.length) {
    if (!response.write(piece))
      await Promise.race([once(response, 'drain'), once(response, 'close')]);
  }
  response.end();
}

export function sendJson(response: ServerResponse, value: unknown, status = 200): void {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(value));
}

/** Near enough to what models count. */
export function tokensOf(texts: readonly string[]): number {
  return Math.ceil(texts.join('').length / 4);
}

function countTokens({ messages }: ChatRequest, pieces: readonly string[]): Usage {
  return { input: tokensOf(messages.map(({ text }) => text)), output: tokensOf(pieces) };
}

async function breakOff(response: ServerResponse): Promise<void> {
  await delay(BREAK_DELAY_MS);
  response.destroy();
}
