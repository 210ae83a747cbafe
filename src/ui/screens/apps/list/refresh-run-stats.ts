import { DestroyRef, inject } from '@angular/core';

import { IPC_EVENTS } from '#shared/channels';

import { AppStore } from '../../../services/app-store';
import { IpcClient } from '../../../services/ipc-client';

/** A run changes often while it goes on. */
const QUIET_MS = 400;

/** Counts the runs again once those of apps have been quiet for a moment, as long as the page is open. */
export function refreshRunStats(): void {
  const store = inject(AppStore);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = inject(IpcClient).on(IPC_EVENTS.taskUpdated, (task) => {
    if (task?.source !== 'app') return;
    clearTimeout(timer);
    timer = setTimeout(() => void store.loadRunStats(), QUIET_MS);
  });
  inject(DestroyRef).onDestroy(() => {
    stop();
    clearTimeout(timer);
  });
}
