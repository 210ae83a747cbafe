/*
 * Serves support tickets, their attachments, ratings and the product review. Reads of a single
 * ticket go to supportRelayClient, whereas lists come from supportTicketQueries and also feed
 * supportWatch, which keeps the unread count.
 */
import * as channels from '#shared/channels/support';

import { supportRelayClient } from '../../support/support-relay-client';
import { openTicketAttachment, raiseTicket, seenInLists } from '../../support/support-tickets';
import { supportWatch } from '../../support/support-watch';
import { pickAttachments, storeCapture } from '../../support/ticket-attachments';
import { supportTicketQueries } from '../../support/ticket-queries';
import { appInfo } from '../app-info';
import { routesFor } from '../handle';

export const supportRoutes = routesFor(channels, {
  listTickets: async (filters = {}) => {
    const page = await supportTicketQueries.list(filters);
    // Only the tickets on this page are handed to the watch, so further pages add theirs as they
    // are listed.
    supportWatch.follow(...page.items);
    return page;
  },
  // The app version is added here, as it is for the product review, so the window does not have to
  // supply it.
  createTicket: (draft) => raiseTicket(draft, appInfo().version),
  // The whole input may be missing; existing is then undefined.
  pickAttachments: ({ existing } = {}) => pickAttachments(existing),
  attachCapture: storeCapture,
  openAttachment: async ({ ticketId, url }) => {
    // Opening is awaited first, so opened: true is not sent if it fails.
    await openTicketAttachment(ticketId, url);
    return { opened: true };
  },
  getTicket: ({ id }) => supportRelayClient.getTicket(id),
  listMessages: ({ id }) => supportRelayClient.listMessages(id),
  // seenInLists receives the pending reply, not its result, and what it returns becomes the
  // answer. Ratings take the same route.
  reply: ({ id, content }) => seenInLists(supportRelayClient.reply(id, content)),
  getRating: ({ id }) => supportRelayClient.getRating(id),
  submitRating: ({ id, ...rating }) => seenInLists(supportRelayClient.submitRating(id, rating)),
  unreadCount: () => ({ unread: supportWatch.unreadCount() }),
  markSeen: () => supportWatch.markSeen(),
  getProductReview: () => supportRelayClient.getProductReview(),
  submitProductReview: (review) =>
    supportRelayClient.submitProductReview(review, appInfo().version),
});
