import {
  MINUTE,
  answers,
  carries,
  commandGroup,
  eventGroup,
  takes,
} from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import {
  MAX_TICKET_ATTACHMENTS,
  TICKET_CATEGORIES,
  TICKET_STATUSES,
  type ProductReview,
  type SupportMessage,
  type SupportTicket,
  type SupportTicketPage,
  type TicketAttachment,
  type TicketRating,
} from '#shared/records/support-ticket';

export interface UnreadTickets {
  readonly unread: number;
}

export const events = eventGroup({
  /** The number of support tickets that support staff updated and the user has not opened since. */
  supportUnread: carries<UnreadTickets>(),
});

/** Support tickets that the user opens and follows from within the application. */
export const commands = commandGroup('support', {
  listTickets: {},
  /** All files go with it, over lines of any speed. */
  createTicket: { callsPerMinute: 10, timeLimit: 40 * MINUTE, slowAfter: 5 * MINUTE },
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
    .max(MAX_TICKET_ATTACHMENTS)
    .optional();

const idSchema = () => z.object({ id: z.string().min(1) });
const starsSchema = () => z.number().int().min(1).max(5);

export const contracts = () => ({
  /** Answers are up to 5 seconds old, unless the user has changed a ticket since. */
  listTickets: takes(() =>
    z
      .object({
        status: z.enum(['', ...TICKET_STATUSES]).optional(),
        category: z.enum(['', ...TICKET_CATEGORIES]).optional(),
        query: z.string().max(200).optional(),
        page: z.number().int().min(0).max(10_000).optional(),
        size: z.number().int().min(1).max(50).optional(),
      })
      .optional(),
  ).answers<SupportTicketPage>(),
  /** Takes only files that `pickAttachments` or `attachCapture` gave out. */
  createTicket: takes(() =>
    z.object({
      title: z.string().min(1).max(150),
      category: z.enum(TICKET_CATEGORIES),
      description: z.string().min(1).max(10_000),
      includeDiagnostics: z.boolean().optional(),
      attachmentPaths: z.array(z.string().min(1)).max(MAX_TICKET_ATTACHMENTS).optional(),
    }),
  ).answers<SupportTicket>(),
  /** Has the user choose files. `existing` goes with the ticket already. */
  pickAttachments: takes(() =>
    z.object({ existing: existingSchema() }).optional(),
  ).answers<PickedAttachments>(),
  /** Keeps a picture, or what was pasted or dropped, for a ticket. */
  attachCapture: takes(() =>
    z.object({
      name: z.string().min(1).max(200),
      mimeType: z.string().max(120).optional(),
      dataBase64: z.string().min(1),
      existing: existingSchema(),
    }),
  ).answers<TicketAttachment>(),
  openAttachment: takes(() =>
    z.object({ ticketId: z.string().min(1), url: z.string().min(1).max(2000) }),
  ).answers<{ readonly opened: true }>(),
  getTicket: takes(idSchema).answers<SupportTicket>(),
  listMessages: takes(idSchema).answers<readonly SupportMessage[]>(),
  reply: takes(() =>
    idSchema().extend({ content: z.string().min(1).max(10_000) }),
  ).answers<SupportMessage>(),
  getRating: takes(idSchema).answers<TicketRating | null>(),
  submitRating: takes(() =>
    idSchema().extend({
      score: starsSchema(),
      ces: starsSchema().nullish(),
      comment: z.string().max(2000).nullish(),
    }),
  ).answers<TicketRating>(),
  unreadCount: answers<UnreadTickets>(),
  markSeen: answers<UnreadTickets>(),
  getProductReview: answers<ProductReview | null>(),
  submitProductReview: takes(() =>
    z.object({ score: starsSchema(), comment: z.string().max(4000).nullish() }),
  ).answers<ProductReview>(),
});
