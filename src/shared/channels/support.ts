import { MINUTE, commandGroup, eventGroup, notYet, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';

/** A file that the main process keeps for a ticket. */
export interface TicketAttachment {
  readonly path: string;
  readonly name: string;
  /** In bytes. */
  readonly size: number;
  readonly mimeType: string;
}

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

const existingSchema = () =>
  z
    .array(z.object({ name: z.string(), size: z.number() }))
    .max(5)
    .optional();

export const contracts = () => ({
  listTickets: notYet('Support from within the application'),
  createTicket: notYet('Support from within the application'),
  pickAttachments: notYet('Support from within the application'),
  /** Keeps a picture, or what was pasted or dropped, for a ticket. `existing` goes with it already. */
  attachCapture: takes(() =>
    z.object({
      name: z.string().min(1).max(200),
      mimeType: z.string().max(120).optional(),
      dataBase64: z.string().min(1),
      existing: existingSchema(),
    }),
  ).answers<TicketAttachment>(),
  openAttachment: notYet('Support from within the application'),
  getTicket: notYet('Support from within the application'),
  listMessages: notYet('Support from within the application'),
  reply: notYet('Support from within the application'),
  getRating: notYet('Support from within the application'),
  submitRating: notYet('Support from within the application'),
  unreadCount: notYet('Support from within the application'),
  markSeen: notYet('Support from within the application'),
  getProductReview: notYet('Support from within the application'),
  submitProductReview: notYet('Support from within the application'),
});
