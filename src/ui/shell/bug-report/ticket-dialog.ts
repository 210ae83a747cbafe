import type { TicketAttachment } from '#shared/records/support-ticket';

import { comingPiece } from '../piece';

/** Writes a new support ticket. It takes a `TicketDraft`. */
export const newTicketDialog = comingPiece;

/** What a new ticket begins with. */
export interface TicketDraft {
  readonly category: 'BUG' | 'FEATURE_REQUEST' | 'IMPROVEMENT';
  readonly title: string;
  readonly attachments: readonly TicketAttachment[];
}
