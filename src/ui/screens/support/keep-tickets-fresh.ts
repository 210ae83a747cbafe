/*
 * Reloads the ticket list in the background on three occasions: every minute, when the window is
 * visible again, and when unread support news arrives. It must be called in an injection context,
 * because it injects its services and ties the cleanup to the caller's DestroyRef.
 */
import { DOCUMENT, DestroyRef, inject } from '@angular/core';

import { IPC_EVENTS } from '#shared/channels';

import { AccountSessionService } from '../../services/account-session';
import { IpcClient } from '../../services/ipc-client';
import { SupportUnreadService } from '../../shell/status/support-unread';
import { SupportStore } from './support-store';

const INTERVAL = 60_000;

/** Reads the list again now and then, as long as the calling component lives and somebody sees it. */
export function keepTicketsFresh(): void {
  const document = inject(DOCUMENT);
  const account = inject(AccountSessionService);
  const store = inject(SupportStore);
  const unread = inject(SupportUnreadService);
  let last = Date.now();

  const refresh = () => {
    if (document.hidden || !account.isAuthenticated()) return;
    last = Date.now();
    void store.load({ background: true });
  };
  const onVisible = () => {
    // Ticks are skipped while hidden, so this catches up: back after 20 seconds nothing is read,
    // after 90 it is.
    if (!document.hidden && Date.now() - last >= INTERVAL) refresh();
  };
  const timer = setInterval(refresh, INTERVAL);
  const stop = inject(IpcClient).on(IPC_EVENTS.supportUnread, (news) => {
    // Object turns null or undefined into an empty object, whose missing count fails the
    // comparison.
    if (!(Object(news).unread > 0)) return;
    refresh();
    if (!document.hidden) unread.markSeen().catch(() => undefined);
  });
  document.addEventListener('visibilitychange', onVisible);
  inject(DestroyRef).onDestroy(() => {
    clearInterval(timer);
    stop();
    document.removeEventListener('visibilitychange', onVisible);
  });
}
