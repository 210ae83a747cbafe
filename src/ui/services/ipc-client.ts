import { Service } from '@angular/core';

import { IPC, type CommandChannel, type EventChannel } from '#shared/channels';
import type { AnswerOf, InputOf } from '#shared/commands/commands';
import { clientTimeoutFor, keepAliveEventOf } from '#shared/commands/facts';
import type { EventPayload } from '#shared/events';

import type { CommandRefusal, CommandReply, CommandSuccess, WindowBridge } from './window-bridge';

/** A command that failed, with a sentence for the user. */
export class IpcError extends Error {
  override readonly name = 'IpcError';

  constructor(
    /** In upper snake case, for the screen that knows what to do about it. */
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

/** A command whose fields may all be missing can be sent without a payload. */
type PayloadOf<Channel extends CommandChannel> =
  undefined extends InputOf<Channel>
    ? [payload?: InputOf<Channel>, signal?: AbortSignal]
    : Record<never, never> extends InputOf<Channel>
      ? [payload?: InputOf<Channel>, signal?: AbortSignal]
      : [payload: InputOf<Channel>, signal?: AbortSignal];

/** The window's way to the main process. */
@Service()
export class IpcClient {
  /** True in an ordinary browser, which lacks all that the desktop gives to a window. */
  readonly isBrowserMode = !globalThis.orvane || globalThis.orvane._isMock === true;

  /**
   * Runs a command; rejects with an `IpcError` when it fails or takes too long. Work that outlasts
   * the wait goes on without the window. The signal ends a command whose answer is of no use any more,
   * where the command knows how to end.
   */
  async invoke<Channel extends CommandChannel>(
    channel: Channel,
    ...[payload, signal]: PayloadOf<Channel>
  ): Promise<AnswerOf<Channel>> {
    signal?.throwIfAborted();
    const { orvane } = globalThis;
    const reply = orvane
      ? await replyInTime(orvane, channel, payload, signal)
      : { ok: false as const };
    if (!isEnvelope(reply)) return reply;
    if (reply.ok) return reply.data;
    throw refusalError(channel, reply);
  }

  /** Calls the listener with each event's payload until the returned function is called. */
  on<Channel extends EventChannel>(
    channel: Channel,
    listener: (payload: EventPayload<Channel>) => void,
  ): () => void {
    return globalThis.orvane?.on(channel, (event) => listener(event.payload)) ?? (() => undefined);
  }
}

/** Waits for the reply, and as long again after each sign that the command is still at work. */
async function replyInTime<Channel extends CommandChannel>(
  bridge: WindowBridge,
  channel: Channel,
  payload: unknown,
  signal: AbortSignal | undefined,
): Promise<CommandReply<AnswerOf<Channel>>> {
  const reply = bridge.invoke(channel, payload, signal);
  const limit = clientTimeoutFor(channel);
  const { promise: tooLate, reject } = Promise.withResolvers<never>();
  const giveUp = () =>
    reject(new IpcError('TIMEOUT', `IPC call to ${channel} timed out after ${limit / 1000}s`));

  let timer = setTimeout(giveUp, limit);
  const signOfLife = keepAliveEventOf(channel);
  const stopListening =
    signOfLife &&
    bridge.on(signOfLife, (event) => {
      if (!isAbout(channel, payload, event.payload)) return;
      clearTimeout(timer);
      timer = setTimeout(giveUp, limit);
    });
  try {
    return await Promise.race([reply, tooLate]);
  } finally {
    clearTimeout(timer);
    stopListening?.();
  }
}

/** Plans of several projects can be in the making at once: their progress names the one it is of. */
function isAbout(channel: CommandChannel, payload: unknown, progress: unknown): boolean {
  if (channel !== IPC.project.generate) return true;
  const operationId = String(Object(payload).operationId ?? '');
  return operationId !== '' && Object(progress).operationId === operationId;
}

function isEnvelope<Answer>(
  reply: CommandReply<Answer>,
): reply is CommandSuccess<Answer> | CommandRefusal {
  return typeof Object(reply).ok === 'boolean';
}

function refusalError(channel: CommandChannel, { error, message }: CommandRefusal): IpcError {
  if (typeof error === 'string') return new IpcError('IPC_ERROR', error);
  return new IpcError(
    error?.code || 'IPC_ERROR',
    error?.message || message || `IPC call to ${channel} failed.`,
  );
}
