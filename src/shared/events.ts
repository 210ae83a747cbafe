import type { EventChannel, IPC_EVENTS } from '#shared/channels';
import type { LogEntry } from '#shared/log-entry';

/** What each event carries. A domain adds a line when it starts to publish an event. */
export interface EventPayloads {
  [IPC_EVENTS.logAppended]: readonly LogEntry[];
  [IPC_EVENTS.themeOsSync]: 'dark' | 'light';
  [IPC_EVENTS.profileSwitching]: {
    readonly profile: 'guest' | 'account';
    readonly email: string | null;
  };
}

/** An event without a line above carries any plain value. */
export type EventPayload<Channel extends EventChannel> = Channel extends keyof EventPayloads
  ? EventPayloads[Channel]
  : unknown;

/** What every listener of an event receives, in the main process and in the windows. */
export interface EventEnvelope<Channel extends EventChannel = EventChannel> {
  readonly channel: Channel;
  readonly payload: EventPayload<Channel>;
  /** The moment of publishing: ISO 8601, UTC, with milliseconds. */
  readonly timestamp: string;
}
