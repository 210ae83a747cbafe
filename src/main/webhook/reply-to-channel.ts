import { messageOf } from '#shared/errors';
import type { ServiceAnswer } from '#shared/records/webhook';

import { createLogger } from '../core/logger';
import {
  sendTelegramDocument,
  sendTelegramMessage,
  TelegramRefusal,
} from './telegram/telegram-api';
import { triggerToken } from './trigger-credentials';

export interface ChannelReply {
  readonly provider: string;
  readonly triggerId: string;
  readonly chatId: string;
  readonly text: string;
  /** Absolute paths. */
  readonly attachments?: readonly string[];
  readonly signal?: AbortSignal;
}

export interface ReplyAnswer extends ServiceAnswer {
  /** Some of a failed reply may have arrived: sending it again would repeat that. */
  readonly maybeSent?: boolean;
}

/** The most that Telegram takes in one message. */
const MAX_TEXT = 4096;

const log = createLogger('channel-reply');

/** Answers in the chat that started a run. It never fails: the answer says what went wrong. */
export async function replyToChannel(reply: ChannelReply): Promise<ReplyAnswer> {
  const { provider } = reply;
  if (provider === 'telegram') return replyTelegram(reply);
  return refusal(
    `Replying on "${provider}" isn't supported yet — use Telegram or the Send Email step.`,
  );
}

const refusal = (message: string): ReplyAnswer => ({ ok: false, message });

async function replyTelegram({
  triggerId,
  chatId,
  text,
  attachments = [],
  signal,
}: ChannelReply): Promise<ReplyAnswer> {
  if (!triggerId) {
    return refusal('No channel context to reply through (trigger the task from a chat).');
  }
  const token = triggerToken(triggerId);
  if (!token) {
    return refusal('This Telegram trigger has no connected bot token — reconnect it first.');
  }
  if (!chatId) return refusal('No chat id to reply to.');
  const messages = messagesOf(text.trim(), MAX_TEXT);
  if (messages.length === 0 && attachments.length === 0) {
    return refusal('Nothing to send (empty message and no attachments).');
  }
  let sent = 0;
  try {
    for (const message of messages) {
      await sendTelegramMessage(token, chatId, message, signal);
      sent++;
    }
    for (const file of attachments) {
      await sendTelegramDocument(token, chatId, file, signal);
      sent++;
    }
  } catch (error) {
    const maybeSent = sent > 0 || !(error instanceof TelegramRefusal);
    return { ...refusal(`Telegram reply failed: ${messageOf(error)}`), maybeSent };
  }
  log.info('Replied on Telegram', { chatId, files: attachments.length });
  const files = attachments.length > 0 ? ` with ${attachments.length} file(s)` : '';
  return { ok: true, message: `Replied on Telegram to chat ${chatId}${files}.` };
}

/** A long text in parts that fit, cut between lines or words where there are some. */
export function messagesOf(text: string, most: number): string[] {
  const parts: string[] = [];
  let rest = text;
  while (rest.length > most) {
    const fitting = rest.slice(0, most + 1);
    const cut = [fitting.lastIndexOf('\n'), fitting.lastIndexOf(' ')].find((at) => at > most / 2);
    // No character of two units is cut apart.
    const end = cut ?? (/[\uD800-\uDBFF]/.test(rest.charAt(most - 1)) ? most - 1 : most);
    parts.push(rest.slice(0, end).trimEnd());
    rest = rest.slice(end).trimStart();
  }
  return rest ? [...parts, rest] : parts;
}
