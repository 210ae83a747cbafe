import { safeParse } from '../../database/client';
import { settingsRepo } from '../../database/repos/settings-repo';

interface Chats {
  readonly admitted: readonly string[];
  /** The delivery by which each stranger waits to be let in. */
  readonly waiting: Readonly<Record<string, string>>;
}

const keyOf = (triggerId: string) => `webhook.chats.v1.${triggerId}`;

/**
 * The chats that may start runs. Anybody can find a bot and write to it, so only the first chat is
 * let in by itself, and the user lets in any other.
 */
export const admittedChats = {
  /** Whether a message of the chat may start a run. The first chat that asks is let in. */
  letsIn(triggerId: string, chatId: number | string): boolean {
    const { admitted } = read(triggerId);
    if (admitted.length === 0) admittedChats.admit(triggerId, chatId);
    return admitted.length === 0 || admitted.includes(String(chatId));
  },

  admit(triggerId: string, chatId: number | string): void {
    const { admitted, waiting } = read(triggerId);
    const { [String(chatId)]: _, ...others } = waiting;
    write(triggerId, { admitted: [...new Set([...admitted, String(chatId)])], waiting: others });
  },

  waitingDelivery: (triggerId: string, chatId: number | string): string | undefined =>
    read(triggerId).waiting[String(chatId)],

  wait(triggerId: string, chatId: number | string, deliveryId: string): void {
    const { admitted, waiting } = read(triggerId);
    const newest = Object.entries(waiting).slice(-MAX_WAITING);
    write(triggerId, {
      admitted,
      waiting: { ...Object.fromEntries(newest), [String(chatId)]: deliveryId },
    });
  },

  /** The next chat that writes is the first one again. */
  forget: (triggerId: string): void => settingsRepo.remove(keyOf(triggerId)),
};

/** As many as the delivery log holds. */
const MAX_WAITING = 300;

const read = (triggerId: string): Chats =>
  safeParse<Chats>(settingsRepo.get(keyOf(triggerId)), { admitted: [], waiting: {} });

const write = (triggerId: string, chats: Chats): void =>
  settingsRepo.set(keyOf(triggerId), JSON.stringify(chats));
