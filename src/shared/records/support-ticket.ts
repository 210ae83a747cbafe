/** A file that the main process keeps for a ticket. */
export interface TicketAttachment {
  readonly path: string;
  readonly name: string;
  /** In bytes. */
  readonly size: number;
  readonly mimeType: string;
}

/** In the order in which filters offer them. */
export const TICKET_STATUSES = [
  'OPEN',
  'IN_PROGRESS',
  'WAITING_ON_USER',
  'RESOLVED',
  'REJECTED',
  'CLOSED',
] as const;

export type TicketStatus = (typeof TICKET_STATUSES)[number];

export const TICKET_STATUS_LABELS: Readonly<Record<TicketStatus, string>> = {
  OPEN: 'Open',
  IN_PROGRESS: 'In progress',
  WAITING_ON_USER: 'Waiting on you',
  RESOLVED: 'Resolved',
  REJECTED: 'Rejected',
  CLOSED: 'Closed',
};

export const TICKET_CATEGORIES = ['BUG', 'FEATURE_REQUEST', 'IMPROVEMENT'] as const;

export type TicketCategory = (typeof TICKET_CATEGORIES)[number];

export const TICKET_CATEGORY_LABELS: Readonly<Record<TicketCategory, string>> = {
  BUG: 'Something is broken',
  FEATURE_REQUEST: 'Suggest a feature',
  IMPROVEMENT: 'Suggest an improvement',
};

/** As the support service has it. */
export interface SupportTicket {
  readonly id: string;
  readonly title: string;
  /** A newer service may know others. */
  readonly status: TicketStatus;
  readonly category: TicketCategory;
  /** How the user rated the support, from 1 to 5. */
  readonly score?: number | null;
  /** False closes the conversation, whatever the status. */
  readonly commentsAllowed?: boolean;
  /** The addresses of all attachments, not of pictures alone. */
  readonly screenshots?: readonly string[];
}

export interface SupportTicketPage {
  readonly items: readonly SupportTicket[];
  /** From 0. */
  readonly page: number;
  readonly size: number;
  readonly totalItems: number;
  readonly totalPages: number;
}

export interface SupportMessage {
  readonly id: string;
  readonly content: string;
  readonly createdAt: string;
  readonly fromStaff: boolean;
  readonly authorName: string | null;
}

/** How the user rated the support on a ticket. */
export interface TicketRating {
  readonly score: number;
  /** How easy it was, from 1 to 5. */
  readonly ces?: number | null;
  readonly comment?: string | null;
}

/** How the user rated Orvane itself. */
export interface ProductReview {
  readonly score: number;
  readonly comment?: string | null;
}

export const MAX_TICKET_ATTACHMENTS = 5;
/** Of each. */
export const MAX_TICKET_ATTACHMENT_BYTES = 25 * 1024 * 1024;

/** The name of a ticket in conversation, such as "#8d3f01ac". */
export function ticketReference(id: string): string {
  return `#${id.replaceAll('-', '').slice(0, 8)}`;
}
