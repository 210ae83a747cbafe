import type { TicketCategory, TicketStatus } from '#shared/records/support-ticket';

/** What a list of tickets is asked for. An empty text means all. */
export interface TicketFilters {
  readonly status?: TicketStatus | '' | undefined;
  readonly category?: TicketCategory | '' | undefined;
  readonly query?: string | undefined;
  /** From 0. */
  readonly page?: number | undefined;
  readonly size?: number | undefined;
}

/** The same question in the same words, however it was put. */
export function normalizeFilters({
  status,
  category,
  query = '',
  page = 0,
  size = 10,
}: TicketFilters) {
  const text = query.trim();
  return {
    ...(status && { status }),
    ...(category && { category }),
    ...(text && { query: text }),
    page: Math.max(0, page),
    size: Math.min(Math.max(1, size), 50),
  };
}
