import type { Command, FromMain } from '#shared/bridge-messages';
import { messageOf } from '#shared/errors';

import type { CommandPort, CommandSender } from './desktop';

/** Runs a window's command and gives the message that answers it, also when that is a failure. */
export type AnswerCommand = (command: Command, sender: CommandSender) => Promise<string>;

/** Knows the handler of each command. */
export function createCommandPort(): {
  readonly port: CommandPort;
  readonly answer: AnswerCommand;
} {
  const handlers = new Map<string, Parameters<CommandPort['handle']>[1]>();
  return {
    port: {
      handle(channel, handler) {
        if (handlers.has(channel)) throw new Error(`"${channel}" has a handler already.`);
        handlers.set(channel, handler);
      },
      remove: (channel) => void handlers.delete(channel),
    },
    async answer({ id, channel, payload }, sender) {
      try {
        const handler = handlers.get(channel);
        if (!handler) throw new Error(`Nothing answers "${channel}" now.`);
        return JSON.stringify({ id, value: await handler(payload, sender) } satisfies FromMain);
      } catch (error) {
        return JSON.stringify({ id, failure: messageOf(error) } satisfies FromMain);
      }
    },
  };
}
