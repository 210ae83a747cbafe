/*
 * Gathers new log entries in `waiting` and publishes them as one event, at 500 entries or 250 ms
 * after the first, whichever comes first. Stopping discards what still waits.
 */
import { IPC_EVENTS } from '#shared/channels';
import type { LogEntry } from '#shared/log-entry';

import { eventBus } from '../core/event-bus';
import { logBuffer } from '../core/log-buffer';

const MOST_AT_ONCE = 500;
const WAIT_MS = 250;

let waiting: LogEntry[] = [];
let timer: NodeJS.Timeout | undefined;
let unsubscribe: (() => void) | undefined;

/** Sends new log entries to the windows, in batches. */
export function startLogForwarding(): void {
  // Without this, a second start would leave two listeners, and each entry would be sent twice.
  unsubscribe?.();
  unsubscribe = logBuffer.onAppend((entry) => {
    waiting.push(entry);
    if (waiting.length >= MOST_AT_ONCE) flush();
    else timer ??= setTimeout(flush, WAIT_MS).unref();
  });
}

export function stopLogForwarding(): void {
  unsubscribe?.();
  unsubscribe = undefined;
  clearTimeout(timer);
  timer = undefined;
  waiting = [];
}

function flush(): void {
  clearTimeout(timer);
  timer = undefined;
  const entries = waiting;
  // Emptied before publishing, so that an entry logged while listeners run falls into the next
  // batch.
  waiting = [];
  eventBus.publish(IPC_EVENTS.logAppended, entries);
}
