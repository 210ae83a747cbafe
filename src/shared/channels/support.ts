import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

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

export const contracts = () => ({
  listTickets: notYet('Support from within the application'),
  createTicket: notYet('Support from within the application'),
  pickAttachments: notYet('Support from within the application'),
  attachCapture: notYet('Support from within the application'),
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
