import type { CommandChannel, EventChannel } from '#shared/channels';
import type { AnswerOf } from '#shared/commands/commands';
import type { EventEnvelope } from '#shared/events';

/** What comes back from a command. A page in an ordinary browser may also get the bare answer. */
export type CommandReply<Answer> = Answer | CommandSuccess<Answer> | CommandRefusal;

export interface CommandSuccess<Answer> {
  readonly ok: true;
  readonly data: Answer;
}

export interface CommandRefusal {
  readonly ok: false;
  readonly error?: { readonly code?: string; readonly message?: string } | string | null;
  readonly message?: string;
}

/** The page's only way out of the window. A page in an ordinary browser has none. */
export interface WindowBridge {
  /** The signal tells the main process that nobody waits for the answer any more. */
  invoke<Channel extends CommandChannel>(
    channel: Channel,
    payload?: unknown,
    signal?: AbortSignal,
  ): Promise<CommandReply<AnswerOf<Channel>>>;
  on<Channel extends EventChannel>(
    channel: Channel,
    listener: (event: EventEnvelope<Channel>) => void,
  ): () => void;
  /**
   * Resolves with whether the text reached the system's clipboard. Programs that show a look take the
   * HTML instead.
   */
  writeClipboard(text: string, html?: string): Promise<boolean>;
  /** Where a file lies that the user dropped or chose; an empty text for one that lies nowhere. */
  pathOf(file: File): Promise<string>;
  /** Set where no main process answers, only a simulation of it. */
  readonly _isMock?: true;
}

declare global {
  var orvane: WindowBridge | undefined;
}
