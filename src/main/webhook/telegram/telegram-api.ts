/*
 * Talks to the Telegram Bot API: calls methods, downloads files and sends messages and documents.
 * Requests all pass through request, which adds the host, the time limit and the ban on redirects.
 * On top of it, call turns the reply into a TelegramAnswer, and tgApi adds the token and a JSON
 * body. A refusal by Telegram comes back from these as ok: false, while network errors and
 * timeouts reject; the two send functions turn the refusal into a TelegramRefusal.
 */
import { basename } from 'node:path';
import { openAsBlob } from 'node:fs';

import { orvaneFetch } from '#node/network/outbound-fetch';
import { withinTime } from '#node/within-time';
import { messageOf } from '#shared/errors';
import type { ServiceAnswer } from '#shared/records/webhook';
import { isRecord, parseJson, plainText, recordOf } from '#shared/workflow/json-value';

import { readResponseBytesCapped, readResponseTextCapped } from '../../http/read-response';

/** The address of every request holds the bot's token: it never goes into a message or the log. */
const BASE = 'https://api.telegram.org';
const SECOND = 1000;
const MAX_ANSWER_BYTES = 1_000_000;

/**
 * The shape of result depends on the method and is not checked here, so callers have to narrow it
 * before use.
 */
export interface TelegramAnswer {
  readonly ok: boolean;
  readonly result?: unknown;
  /** What Telegram says about a failure. */
  readonly description?: string;
}

interface CallOptions {
  readonly signal?: AbortSignal | undefined;
  readonly timeoutMs?: number;
}

/** Calls a method of the Bot API. Fails only when Telegram cannot be reached in time. */
export function tgApi(
  token: string,
  method: string,
  params?: object,
  options: CallOptions = {},
): Promise<TelegramAnswer> {
  // Without params init stays undefined, and fetch then makes a plain GET, as for getMe.
  const init = params && {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(params),
  };
  return call(`bot${token}/${method}`, init, options);
}

async function call(
  path: string,
  init: RequestInit | undefined,
  options: CallOptions,
): Promise<TelegramAnswer> {
  // The HTTP status does not decide about success, because Telegram explains a refusal in the JSON
  // body of an error response too.
  const { status, text } = await request(path, init, options, async (response) => {
    const body = await readResponseTextCapped(response, MAX_ANSWER_BYTES, {
      onOverflow: 'truncate',
    });
    return { status: response.status, text: body.text };
  });
  const answer = parseJson(text);
  // Without a JSON object the status is all there is to report, for example "HTTP 502".
  if (!isRecord(answer)) return { ok: false, description: `HTTP ${status}` };
  const { ok, result, description } = answer;
  return { ok: ok === true, result, description: plainText(description) };
}

/** The time covers the answer's body too. */
function request<Result>(
  path: string,
  init: RequestInit | undefined,
  { signal, timeoutMs = 20 * SECOND }: CallOptions,
  read: (response: Response) => Promise<Result>,
): Promise<Result> {
  const limit = { ms: timeoutMs, timeoutMessage: 'Telegram did not answer in time.', signal };
  // The signal given to fetch is the one from withinTime, not the caller's own, so that running
  // out of time also ends the request. A redirect fails instead of being followed.
  return withinTime(limit, async (ending) =>
    read(await orvaneFetch(`${BASE}/${path}`, { ...init, redirect: 'error', signal: ending })),
  );
}

/** Whether a token opens a bot, and whose it is. */
export async function telegramGetMe(
  token: string,
): Promise<ServiceAnswer & { readonly username?: string }> {
  try {
    const { ok, result, description } = await tgApi(token, 'getMe', undefined, {
      timeoutMs: 15 * SECOND,
    });
    if (!ok || !isRecord(result)) {
      return { ok: false, message: description || 'Telegram rejected the token.' };
    }
    const username = plainText(result['username']);
    const name = username || plainText(result['first_name']) || 'bot';
    return { ok: true, username, message: `Connected to @${name}.` };
  } catch (error) {
    return { ok: false, message: `Could not reach Telegram: ${messageOf(error)}` };
  }
}

/** The content of a file that somebody sent to the bot. Undefined when Telegram no longer has it. */
export async function telegramFile(
  token: string,
  fileId: string,
  maxBytes: number,
): Promise<Buffer | undefined> {
  // A download takes two requests: getFile turns the id into a path, and the content then comes
  // from a separate address under /file.
  const { ok, result } = await tgApi(token, 'getFile', { file_id: fileId });
  const path = plainText(recordOf(result)['file_path']);
  if (!ok || !path) return undefined;
  // The parts are encoded one by one to keep the slashes: "voice/file 1.oga" becomes
  // "voice/file%201.oga".
  const place = path.split('/').map(encodeURIComponent).join('/');
  const limits = { timeoutMs: 60 * SECOND };
  return request(`file/bot${token}/${place}`, undefined, limits, async (response) => {
    if (response.ok) return readResponseBytesCapped(response, maxBytes);
    // An unread body can hold on to its connection, so it is cancelled before leaving.
    await response.body?.cancel();
    return undefined;
  });
}

/** Telegram has an answer, and it is no. Nothing was sent. */
export class TelegramRefusal extends Error {
  override readonly name = 'TelegramRefusal';
}

/**
 * Rejects with TelegramRefusal when Telegram says no. After any other error, such as a timeout, it
 * is open whether the message arrived. The text goes out in one piece, so the caller has to keep
 * it within Telegram's limit.
 */
export async function sendTelegramMessage(
  token: string,
  chatId: string,
  text: string,
  signal?: AbortSignal,
): Promise<void> {
  const answer = await tgApi(token, 'sendMessage', { chat_id: chatId, text }, { signal });
  if (!answer.ok) throw new TelegramRefusal(answer.description || 'Telegram sendMessage failed.');
}

export async function sendTelegramDocument(
  token: string,
  chatId: string,
  filePath: string,
  signal?: AbortSignal,
): Promise<void> {
  // A form goes through call and not tgApi, which would turn it into JSON. No content type is set,
  // because fetch has to write it itself with the boundary between the parts.
  const form = new FormData();
  form.set('chat_id', chatId);
  // The bare file name is sent, so the folders of this computer do not show up in the chat.
  form.set('document', await openAsBlob(filePath), basename(filePath));
  const init = { method: 'POST', body: form };
  const answer = await call(`bot${token}/sendDocument`, init, { signal, timeoutMs: 60 * SECOND });
  if (!answer.ok) throw new TelegramRefusal(answer.description || 'Telegram sendDocument failed.');
}
