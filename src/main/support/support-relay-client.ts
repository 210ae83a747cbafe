/*
 * Turns questions about tickets, messages, ratings and reviews into relay calls, and checks the
 * answers before anyone uses them. Requests go out through get and post. A ticket, a page or a
 * stored rating of the wrong shape then fails in understood, while a message is filled in field by
 * field and a rating just sent falls back on what was sent. Nothing is kept between calls.
 */
import type {
  ProductReview,
  SupportMessage,
  SupportTicket,
  SupportTicketPage,
  TicketAttachment,
  TicketRating,
} from '#shared/records/support-ticket';
import { isRecord, recordOf } from '#shared/workflow/json-value';

import { z } from 'zod';

import { accountIdentity } from '../core/account';
import { webhookRelayClient } from '../webhook/relay/relay-client';
import { normalizeFilters, type TicketFilters } from './ticket-filters';

type NewTicket = Pick<SupportTicket, 'title' | 'category'> & { readonly description: string };

/** A file with its bytes. */
export type AttachmentContent = Omit<TicketAttachment, 'path'> & { readonly dataBase64: string };

const TICKETS = '/api/v1/relay/support/tickets';
const REVIEW = '/api/v1/relay/product-review';

const STAFF = ['ADMIN', 'DEVELOPER'];

/**
 * The id is encoded so that it stays one segment of the path: 'a/b' becomes 'a%2Fb'.
 */
const ticketAt = (id: string, part = '') => `${TICKETS}/${encodeURIComponent(id)}${part}`;

/** The support desk, as the signed-in user reaches it. Every failure is a sentence for the user. */
export const supportRelayClient = {
  // Read afresh on each call, so signing in or out counts at once. Without an account this is
  // false too.
  isLinked: (): boolean => accountIdentity.current()?.credential !== undefined,

  // The ticket query broker takes this function off the object, so it must not use this.
  async listTickets(filters: TicketFilters): Promise<SupportTicketPage> {
    const asked = new URLSearchParams();
    // Empty filters are gone by now and numbers are within range: page -3 and size 500 are sent as
    // page=0&size=50.
    for (const [key, value] of Object.entries(normalizeFilters(filters))) {
      asked.set(key, String(value));
    }
    const page = await get(`${TICKETS}?${asked}`);
    // No answer at all counts as an empty first page.
    return understood(ticketPage, page ?? {});
  },

  /** The files come into being there together with their ticket, or not at all. */
  async createTicket(
    { title, category, description }: NewTicket,
    deviceId: string,
    diagnostics?: string,
    attachments: readonly AttachmentContent[] = [],
  ): Promise<SupportTicket> {
    // Diagnostics and files are spread in only if there are some, so a plain ticket is sent
    // without those fields.
    const created = await post(TICKETS, {
      title,
      category,
      description,
      deviceId,
      source: 'DESKTOP',
      ...(diagnostics && { encryptedLogs: diagnostics }),
      ...(attachments.length > 0 && { screenshots: attachments }),
    });
    return understood(ticket, created);
  },

  getTicket: async (id: string): Promise<SupportTicket> =>
    understood(ticket, await get(ticketAt(id))),

  // No answer means no messages, and anything else that isn't a list throws. The entries
  // themselves are not checked, because toSupportMessage copes with fields that are missing.
  async listMessages(id: string): Promise<SupportMessage[]> {
    const messages = await get(ticketAt(id, '/messages'));
    return understood(z.array(z.unknown()), messages ?? []).map(toSupportMessage);
  },

  reply: async (id: string, content: string): Promise<SupportMessage> =>
    toSupportMessage(await post(ticketAt(id, '/messages'), { content })),

  getRating: async (id: string): Promise<TicketRating | null> =>
    understood(rating.nullable(), (await get(ticketAt(id, '/rating'))) ?? null),

  async submitRating(
    id: string,
    { score, ces = null, comment = null }: TicketRating,
  ): Promise<TicketRating> {
    // Also the answer if the service accepts the rating but replies in another shape. A call that
    // fails still rejects.
    const given = { score, ces, comment };
    return rating.catch(given).parse(await post(ticketAt(id, '/rating'), given));
  },

  /** Null until the user has reviewed Orvane. */
  getProductReview: async (): Promise<ProductReview | null> =>
    understood(rating.nullable(), (await get(REVIEW)) ?? null),

  async submitProductReview(
    { score, comment = null }: ProductReview,
    appVersion: string,
  ): Promise<ProductReview> {
    const given = { score, comment };
    // Sent along with the review, but left out of the fallback, which holds only what the user
    // gave.
    const about = { appVersion, platform: process.platform };
    return rating.catch(given).parse(await post(REVIEW, { ...given, ...about }));
  },
};

const get = (path: string) => webhookRelayClient.supportCall('GET', path);
const post = (path: string, body: object) => webhookRelayClient.supportCall('POST', path, body);

/** Tickets pass through as the service has them. */
const ticket = z.custom<SupportTicket>(
  (value) => isRecord(value) && typeof value['id'] === 'string',
);

/**
 * Each field may be missing or null, and the transform fills the gaps, so {} becomes page 0 of
 * size 10 without items.
 */
const ticketPage = z
  .object({
    content: z.array(ticket).nullish(),
    number: z.number().nullish(),
    size: z.number().nullish(),
    totalElements: z.number().nullish(),
    totalPages: z.number().nullish(),
  })
  .transform((page): SupportTicketPage => ({
    items: page.content ?? [],
    page: page.number ?? 0,
    size: page.size ?? 10,
    totalItems: page.totalElements ?? 0,
    totalPages: page.totalPages ?? 0,
  }));

/**
 * Loose, so fields not listed here are passed on instead of being dropped.
 */
const rating = z.looseObject({
  score: z.number(),
  ces: z.number().nullish(),
  comment: z.string().nullish(),
});

function understood<Schema extends z.ZodType>(schema: Schema, answer: unknown): z.output<Schema> {
  const { success, data } = schema.safeParse(answer);
  if (!success) throw new Error('Relay returned an unexpected response.');
  return data;
}

function toSupportMessage(message: unknown): SupportMessage {
  // Texts that are missing come out of textOf as '', hence || and not ?? below: without a time the
  // message gets the current one, and without a name the author is null.
  const { id, content, createdAt, sender } = recordOf(message);
  const { role, fullName } = recordOf(sender);
  return {
    id: textOf(id),
    content: textOf(content),
    createdAt: textOf(createdAt) || new Date().toISOString(),
    fromStaff: STAFF.includes(textOf(role)),
    authorName: textOf(fullName) || null,
  };
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
