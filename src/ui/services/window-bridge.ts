import type { CommandChannel, EventChannel } from '#shared/channels';
import type { AnswerOf } from '#shared/commands/commands';
import type { EventEnvelope } from '#shared/events';

/** What the main process answers to a command. */
export type CommandResult<Answer> =
  | { readonly ok: true; readonly data: Answer }
  | { readonly ok: false; readonly error: { readonly code: string; readonly message: string } };

/** The page's only way out of the window. A page in an ordinary browser has none. */
export interface WindowBridge {
  invoke<Channel extends CommandChannel>(
    channel: Channel,
    payload?: unknown,
  ): Promise<CommandResult<AnswerOf<Channel>>>;
  on<Channel extends EventChannel>(
    channel: Channel,
    listener: (event: EventEnvelope<Channel>) => void,
  ): () => void;
  /** Resolves with whether the text reached the system's clipboard. */
  writeClipboard(text: string): Promise<boolean>;
}

declare global {
  var orvane: WindowBridge | undefined;
}
