/*
 * Holds the rules and wording for tickets that the list and the dialogs share: badge tones, the
 * kinds on offer, what a status permits, and how attachments are named and measured. These are
 * plain functions and constants without state.
 */
import {
  MAX_TICKET_ATTACHMENTS,
  type SupportTicket,
  type TicketCategory,
  type TicketStatus,
} from '#shared/records/support-ticket';

import type { IconName } from '../../kit/icon/icons';

const STATUS_TONES: Readonly<Record<TicketStatus, string>> = {
  OPEN: 'qx-tone-info',
  IN_PROGRESS: 'qx-tone-info',
  WAITING_ON_USER: 'qx-tone-warning',
  RESOLVED: 'qx-tone-success',
  REJECTED: 'qx-tone-danger',
  CLOSED: '',
};

/**
 * Takes any string, and an unknown status gets no tone. The own-property check keeps a word such
 * as "toString" from finding an inherited member.
 */
export const statusTone = (status: string): string =>
  Object.hasOwn(STATUS_TONES, status) ? STATUS_TONES[status as TicketStatus] : '';

interface TicketKind {
  readonly category: TicketCategory;
  readonly label: string;
  readonly hint: string;
  readonly icon: IconName;
}

/** How the categories are offered to whoever writes a ticket. */
export const TICKET_KINDS: readonly TicketKind[] = [
  {
    category: 'BUG',
    label: 'Something is broken',
    hint: 'Crashes or behaves wrongly',
    icon: 'bug',
  },
  {
    category: 'FEATURE_REQUEST',
    label: 'New feature',
    hint: 'Orvane cannot do it yet',
    icon: 'rocket',
  },
  {
    category: 'IMPROVEMENT',
    label: 'Improvement',
    hint: 'Works, but could be better',
    icon: 'sparkles',
  },
];

const FINISHED: readonly TicketStatus[] = ['RESOLVED', 'CLOSED'];
/**
 * A rejected ticket is closed to replies but is not finished, so it cannot be rated either.
 */
const TAKES_NO_REPLIES: readonly TicketStatus[] = [...FINISHED, 'REJECTED'];

/** Finished tickets can be rated. */
export const isFinished = ({ status }: SupportTicket): boolean => FINISHED.includes(status);

/**
 * Only an explicit false forbids comments; a ticket without the field still takes replies while
 * its status does.
 */
export const acceptsReplies = ({ status, commentsAllowed }: SupportTicket): boolean =>
  commentsAllowed !== false && !TAKES_NO_REPLIES.includes(status);

/**
 * A missing score counts the same as null.
 */
export const needsRating = (ticket: SupportTicket): boolean =>
  isFinished(ticket) && (ticket.score ?? null) === null;

/** What the support service puts before each name. */
const UPLOAD_ID = /^[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}_/i;

/** The name that the user gave the file behind an address. */
export function attachmentName(url: string): string {
  const last = url.slice(url.lastIndexOf('/') + 1);
  const name = last.replace(UPLOAD_ID, '');
  // A malformed escape such as "%zz" makes the decoding throw; the name is then shown undecoded.
  // If nothing remains after the prefix, the whole last part of the address is used.
  try {
    return decodeURIComponent(name) || last;
  } catch {
    return name || last;
  }
}

/**
 * The ending may be followed by a query, so "a.PNG?x=1" counts as a picture.
 */
export const isPicture = (url: string): boolean => /\.(?:png|jpe?g|gif|webp)(?:$|\?)/i.test(url);

/** "12 KB", short enough for a chip. */
export function fileSizeText(bytes: number): string {
  // 1023 gives "1023 B", 1536 gives "2 KB" and 1572864 gives "1.5 MB".
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 ** 2) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

export const tooManyFiles = (name: string): string =>
  `${name} was not attached — a ticket takes at most ${MAX_TICKET_ATTACHMENTS} files.`;
