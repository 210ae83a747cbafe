import { TICKET_CATEGORIES, type TicketCategory } from '#shared/records/support-ticket';

import { readStored, writeStored } from '../../services/stored-value';

const KEY = 'orvane:support:wanted-ticket';
/** Whoever comes back later has something else in mind. */
const LASTS = 15 * 60_000;

/** Remembers that the user wants to write a ticket: signing in for it starts Orvane again. */
export function keepWantedTicket(category: TicketCategory | undefined): void {
  writeStored(KEY, { category, until: Date.now() + LASTS });
}

/** What was wanted, once. */
export function takeWantedTicket(): { readonly category?: TicketCategory } | undefined {
  const wanted = Object(readStored(KEY));
  writeStored(KEY, null);
  if (!(wanted.until > Date.now())) return undefined;
  const category = TICKET_CATEGORIES.find((known) => known === wanted.category);
  return category ? { category } : {};
}
