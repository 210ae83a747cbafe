/*
 * Lets commands and subscriptions through to the connection only when their channel is in the
 * shared lists. A refused command resolves to a failure object, while a refused subscription
 * throws at once. The clipboard helper passes the same check and reduces the answer to a boolean.
 */
import { ALL_EVENT_CHANNELS, ALL_INVOKE_CHANNELS } from '#shared/all-channels';
import { IPC } from '#shared/channels';

import type { Connection } from './connection';

/** What a page sees of the main process: its commands and events, and nothing else. */
export function createOrvane(connection: Connection, pathOf: (file: File) => Promise<string>) {
  // A set matches whole strings only, so inherited names such as `constructor` are not found.
  const commands = new Set<string>(ALL_INVOKE_CHANNELS);
  const events = new Set<string>(ALL_EVENT_CHANNELS);

  async function invoke(
    channel: string,
    payload?: unknown,
    signal?: AbortSignal,
  ): Promise<unknown> {
    if (commands.has(channel)) return connection.invoke(channel, payload, signal);
    const message = `Channel not allowed: ${channel}`;
    return { ok: false, error: { code: 'FORBIDDEN_CHANNEL', message } };
  }

  return Object.freeze({
    invoke,
    /** Calls the listener with each event until the returned function is called. */
    on(channel: string, listener: (event: unknown) => void): () => void {
      if (!events.has(channel)) throw new Error(`Event channel not allowed: ${channel}`);
      return connection.on(channel, listener);
    },
    channels: Object.freeze({ invoke: ALL_INVOKE_CHANNELS, events: ALL_EVENT_CHANNELS }),
    pathOf,
    async writeClipboard(text: string, html?: string): Promise<boolean> {
      const result = await invoke(IPC.clipboard.write, { text, html });
      // The answer has no known shape, so anything but `ok: true` counts as failure. A rejection
      // still reaches the caller.
      return typeof result === 'object' && result !== null && 'ok' in result && result.ok === true;
    },
  });
}
