import { MINUTE, commandGroup, eventGroup, notYet, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type {
  ProductReview,
  SupportMessage,
  SupportTicket,
  SupportTicketPage,
  TicketAttachment,
  TicketRating,
} from '#shared/records/support-ticket';

export const events = eventGroup({
  /** The number of support tickets that support staff updated and the user has not opened since. */
  supportUnread: notYet(),
});

/** Support tickets that the user opens and follows from within the application. */
export const commands = commandGroup('support', {
  listTickets: {},
  createTicket: { callsPerMinute: 10 },
  pickAttachments: { timeLimit: 30 * MINUTE },
  attachCapture: {},
  openAttachment: {},
  getTicket: {},
  listMessages: {},
  reply: {},
  getRating: {},
  submitRating: {},
  unreadCount: {},
  markSeen: {},
  getProductReview: {},
  submitProductReview: {},
});

export interface PickedAttachments {
  readonly files: readonly TicketAttachment[];
  /** Why the others were not taken, a sentence each. */
  readonly rejected: readonly string[];
}

const existingSchema = () =>
  z
    .array(z.object({ name: z.string(), size: z.number() }))
    .max(5)
    .optional();

export const contracts = () => ({
  listTickets: notYet<SupportTicketPage>('Support from within the application'),
  createTicket: notYet<SupportTicket>('Support from within the application'),
  pickAttachments: notYet<PickedAttachments>('Support from within the application'),
  /** Keeps a picture, or what was pasted or dropped, for a ticket. `existing` goes with it already. */
  attachCapture: takes(() =>
    z.object({
      name: z.string().min(1).max(200),
      mimeType: z.string().max(120).optional(),
      dataBase64: z.string().min(1),
      existing: existingSchema(),
    }),
  ).answers<TicketAttachment>(),
  openAttachment: notYet<{ readonly opened: true }>('Support from within the application'),
  getTicket: notYet<SupportTicket>('Support from within the application'),
  listMessages: notYet<readonly SupportMessage[]>('Support from within the application'),
  reply: notYet<SupportMessage>('Support from within the application'),
  getRating: notYet<TicketRating | null>('Support from within the application'),
  submitRating: notYet<TicketRating>('Support from within the application'),
  unreadCount: notYet<{ readonly unread: number }>('Support from within the application'),
  markSeen: notYet<{ readonly unread: number }>('Support from within the application'),
  getProductReview: notYet<ProductReview | null>('Support from within the application'),
  submitProductReview: notYet<ProductReview>('Support from within the application'),
});
