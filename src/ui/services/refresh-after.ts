import { DestroyRef, inject } from '@angular/core';

import type { EventChannel } from '#shared/channels';

import { IpcClient } from './ipc-client';

/**
 * Calls `refresh` a while after one of the events, for as long as the caller lives. However many
 * events there are, it is called once in that while.
 */
export function refreshAfter(
  events: readonly EventChannel[],
  delayMs: number,
  refresh: () => Promise<unknown>,
): void {
  const ipc = inject(IpcClient);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const begin = () => {
    timer ??= setTimeout(() => {
      timer = undefined;
      // The next event brings it up again.
      refresh().catch(() => undefined);
    }, delayMs);
  };
  const stops = events.map((event) => ipc.on(event, begin));
  inject(DestroyRef).onDestroy(() => {
    stops.forEach((stop) => stop());
    clearTimeout(timer);
  });
}
