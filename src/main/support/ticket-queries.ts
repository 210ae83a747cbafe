/*
 * Answers a list of tickets from memory, from a read already under way or from a new one, in that
 * order. The normalized filters, written as JSON, are the key to both maps. A change of tickets
 * must call invalidate, or lists may show the old state until their time is up.
 */
import type { SupportTicketPage } from '#shared/records/support-ticket';

import { supportRelayClient } from './support-relay-client';
import { normalizeFilters, type TicketFilters } from './ticket-filters';

const KEPT_FOR_MS = 5000;
const MOST_PAGES = 32;

type ReadPage = (filters: TicketFilters) => Promise<SupportTicketPage>;

/** Keeps the screens' refreshes from the service: equal questions share one answer for a while. */
export class SupportTicketQueryBroker {
  readonly #read: ReadPage;
  readonly #keptFor: number;
  readonly #now: () => number;
  /**
   * In the order of keeping, oldest first, which #keep relies on.
   */
  readonly #pages = new Map<string, { readonly page: SupportTicketPage; readonly until: number }>();
  readonly #asked = new Map<string, Promise<SupportTicketPage>>();

  constructor(read: ReadPage, keptFor = KEPT_FOR_MS, now: () => number = Date.now) {
    this.#read = read;
    this.#keptFor = keptFor;
    this.#now = now;
  }

  async list(filters: TicketFilters): Promise<SupportTicketPage> {
    const normal = normalizeFilters(filters);
    const key = JSON.stringify(normal);
    const kept = this.#pages.get(key);
    if (kept && kept.until > this.#now()) return kept.page;
    return this.#asked.get(key) ?? this.#ask(key, normal);
  }

  /** What is asked afterwards sees every change up to now. */
  invalidate(): void {
    this.#pages.clear();
    // Reads under way still answer those who wait for them, but are no longer joined or kept.
    this.#asked.clear();
  }

  async #ask(key: string, filters: TicketFilters): Promise<SupportTicketPage> {
    const asked = this.#read(filters);
    // Set before the first await, so an equal question can't slip in between.
    this.#asked.set(key, asked);
    // Compares the promise and not just the key, because after invalidate a newer read may stand
    // under the same key.
    const isCurrent = () => this.#asked.get(key) === asked;
    try {
      const page = await asked;
      if (isCurrent()) this.#keep(key, page);
      return page;
    } finally {
      if (isCurrent()) this.#asked.delete(key);
    }
  }

  #keep(key: string, page: SupportTicketPage): void {
    const now = this.#now();
    // Setting a key that exists would leave it in its old place, so it is removed first and goes
    // to the end.
    this.#pages.delete(key);
    this.#pages.set(key, { page, until: now + this.#keptFor });
    // With 33 pages, none of them expired, only the first and so oldest goes.
    for (const [other, { until }] of this.#pages) {
      if (until <= now || this.#pages.size > MOST_PAGES) this.#pages.delete(other);
    }
  }
}

export const supportTicketQueries = new SupportTicketQueryBroker(supportRelayClient.listTickets);
