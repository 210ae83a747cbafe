import type { z } from 'zod';

import type { ChannelFile, CommandChannel } from '#shared/channels';
import type { CommandContract } from '#shared/commands/declare';

type Contracts<File> = File extends { contracts(): infer All } ? All : never;

/** A command's channel with its contract, for each command of a file. */
type Entry<File extends ChannelFile> = File extends ChannelFile
  ? {
      [Key in keyof File['commands']]: {
        channel: File['commands'][Key] extends { channel: infer Channel extends string }
          ? Channel
          : never;
        contract: Key extends keyof Contracts<File> ? Contracts<File>[Key] : never;
      };
    }[keyof File['commands']]
  : never;

type Commands = { [Command in Entry<ChannelFile> as Command['channel']]: Command['contract'] };

/** What a window sends with a command. */
export type InputOf<Channel extends CommandChannel> = Input<Commands[Channel]>;
type Input<Contract> =
  Contract extends CommandContract<infer Schema extends z.ZodType, unknown>
    ? z.input<Schema>
    : void;

/** What the handler of a command receives: the checked input, with defaults filled in. */
export type CheckedInput<Contract> =
  Contract extends CommandContract<infer Schema extends z.ZodType, unknown>
    ? z.output<Schema>
    : undefined;

/** What a command answers. */
export type AnswerOf<Channel extends CommandChannel> = Answer<Commands[Channel]>;
export type Answer<Contract> =
  Contract extends CommandContract<z.ZodType | undefined, infer Value> ? Value : never;
