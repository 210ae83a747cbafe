import { IPC_EVENTS } from '#shared/channels';
import type { UnreadTickets } from '#shared/channels/support';
import {
  TICKET_STATUS_LABELS,
  ticketReference,
  type SupportTicket,
} from '#shared/records/support-ticket';
import { parseJson, recordOf } from '#shared/workflow/json-value';

import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { settingsRepo } from '../database/repos/settings-repo';
import { notificationService } from '../notifications/notification-service';
import { supportRelayClient } from './support-relay-client';
import { supportTicketQueries } from './ticket-queries';

const FIRST_CHECK_AFTER_MS = 20_000;
const CHECK_EVERY_MS = 5 * 60_000;
const WATCHED_TICKETS = 25;

const SEEN_KEY = 'support.watch.seen';
const UNREAD_KEY = 'support.watch.unread';

const log = createLogger('support-watch');

/** Tells the user when the support staff has changed the status of a ticket. */
export class SupportWatch {
  #timer: NodeJS.Timeout | undefined;
  /** Changes when what a check has asked for no longer counts. */
  #watched = {};

  start(): void {
    this.#timer ??= this.#checkAfter(FIRST_CHECK_AFTER_MS);
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#watched = {};
  }

  unreadCount(): number {
    return readUnread().length;
  }

  /** The user has just raised or read them, so what changes from now on is news, also after a restart. */
  follow(...tickets: readonly SupportTicket[]): void {
    settingsRepo.set(SEEN_KEY, JSON.stringify({ ...readSeen(), ...statuses(tickets) }));
  }

  /** The user has opened support. */
  markSeen(): UnreadTickets {
    return this.#setUnread([]);
  }

  /** Forgets the tickets of an account that has signed out, also those that a check still reads. */
  reset(): void {
    this.#watched = {};
    settingsRepo.set(SEEN_KEY, '{}');
    this.#setUnread([]);
  }

  async check(): Promise<void> {
    const watched = this.#watched;
    const { items } = await supportRelayClient.listTickets({ size: WATCHED_TICKETS });
    if (watched !== this.#watched) return;

    const seen = readSeen();
    const changed = items.filter(({ id, status }) => seen[id] !== undefined && seen[id] !== status);
    settingsRepo.set(SEEN_KEY, JSON.stringify(statuses(items)));
    if (changed.length === 0) return;
    // The support page asks again at once.
    supportTicketQueries.invalidate();
    this.#setUnread([...new Set([...readUnread(), ...changed.map(({ id }) => id)])]);
    for (const ticket of changed) announce(ticket);
  }

  #checkAfter(delay: number): NodeJS.Timeout {
    return setTimeout(async () => {
      const timer = this.#timer;
      if (supportRelayClient.isLinked()) {
        await this.check().catch((error: unknown) => log.warn('Support check failed', { error }));
      }
      if (timer === this.#timer) this.#timer = this.#checkAfter(CHECK_EVERY_MS);
    }, delay).unref();
  }

  #setUnread(ids: readonly string[]): UnreadTickets {
    settingsRepo.set(UNREAD_KEY, JSON.stringify(ids));
    const news = { unread: ids.length };
    eventBus.publish(IPC_EVENTS.supportUnread, news);
    return news;
  }
}

const statuses = (tickets: readonly SupportTicket[]) =>
  Object.fromEntries(tickets.map(({ id, status }) => [id, status]));

const readSeen = () => recordOf(parseJson(settingsRepo.get(SEEN_KEY) ?? ''));

function readUnread(): string[] {
  const ids = parseJson(settingsRepo.get(UNREAD_KEY) ?? '');
  return Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : [];
}

function announce({ id, title, status }: SupportTicket): void {
  void notificationService.dispatch(['desktop', 'toast'], {
    title: `Ticket ${ticketReference(id)} — ${TICKET_STATUS_LABELS[status] ?? status}`,
    body: title,
    level: 'info',
  });
  log.info('Support ticket changed', { ticketId: id, status });
}

export const supportWatch = new SupportWatch();
