import { EventEmitter } from 'node:events';

import type { EventChannel } from '#shared/channels';
import type { EventEnvelope, EventPayload } from '#shared/events';

import { desktopIfAny } from '../../desktop/desktop';

const listeners = new EventEmitter().setMaxListeners(50);

/** Tells services and windows that something changed. It keeps nothing and expects no answer. */
export const eventBus = {
  /**
   * Calls the listeners of this process at once, then sends the event to every open window. The
   * payload must be plain data.
   */
  publish<Channel extends EventChannel>(channel: Channel, payload: EventPayload<Channel>): void {
    const envelope: EventEnvelope<Channel> = {
      channel,
      payload,
      timestamp: new Date().toISOString(),
    };
    listeners.emit(channel, envelope);
    for (const window of desktopIfAny()?.windows.all() ?? []) {
      try {
        window.send(channel, envelope);
      } catch {
        // The window is closing: it needs no news, and the others still do.
      }
    }
  },

  /**
   * Subscribes a service and returns the function that removes it again. The listener runs inside
   * `publish`, so it starts its own work and handles that work's failures.
   */
  on<Channel extends EventChannel>(
    channel: Channel,
    listener: (event: EventEnvelope<Channel>) => void,
  ): () => void {
    listeners.on(channel, listener);
    return () => void listeners.off(channel, listener);
  },
};
