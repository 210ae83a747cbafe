import type { EventChannel, EventContracts } from '#shared/channels';
import type { EventContract } from '#shared/commands/declare';

/** What an event carries. */
export type EventPayload<Channel extends EventChannel> =
  EventContracts[Channel] extends EventContract<infer Payload> ? Payload : never;

/** What every listener of an event receives, in the main process and in the windows. */
export interface EventEnvelope<Channel extends EventChannel = EventChannel> {
  readonly channel: Channel;
  readonly payload: EventPayload<Channel>;
  /** The moment of publishing: ISO 8601, UTC, with milliseconds. */
  readonly timestamp: string;
}
