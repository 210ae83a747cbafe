import { Service } from '@angular/core';

import type { CommandChannel, EventChannel } from '#shared/channels';
import type { AnswerOf, InputOf } from '#shared/commands/commands';
import type { EventPayload } from '#shared/events';

import './window-bridge';

/** A command that failed, with a sentence for the user. */
export class IpcError extends Error {
  override readonly name = 'IpcError';

  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

/** The window's way to the main process. */
@Service()
export class Commands {
  /** Runs a command; rejects with a `IpcError` when it fails. */
  async invoke<Channel extends CommandChannel>(
    channel: Channel,
    ...[payload]: undefined extends InputOf<Channel>
      ? [payload?: InputOf<Channel>]
      : [payload: InputOf<Channel>]
  ): Promise<AnswerOf<Channel>> {
    const result = await globalThis.orvane?.invoke(channel, payload);
    if (result?.ok) return result.data;
    throw new IpcError(
      result?.error.code || 'IPC_ERROR',
      result?.error.message || `IPC call to ${channel} failed.`,
    );
  }

  /** Calls the listener with each event's payload until the returned function is called. */
  on<Channel extends EventChannel>(
    channel: Channel,
    listener: (payload: EventPayload<Channel>) => void,
  ): () => void {
    return globalThis.orvane?.on(channel, (event) => listener(event.payload)) ?? (() => undefined);
  }
}
