/*
 * Keeps support tickets, their messages, ratings and product reviews in memory and answers the
 * relay's support requests from them. Each route first finds the account behind the request
 * through the relay, and routes for a single ticket also check that it belongs to that account.
 * The routes and the returned object share one list and one map, so a test sees at once what a
 * request has stored. Replies from users and from staff go through the same writer and differ only
 * in the sender.
 */
import { randomUUID } from 'node:crypto';

import type { CloudAccount } from './accounts';
import { data, Refusal, type Area, type CloudRequest } from './area';
import type { Relay } from './relay';

/** A file that came with a ticket. */
interface TicketFile {
  readonly name: string;
  readonly mimeType: string;
  /**
   * The decoded content. Its length has been checked against the size the client declared.
   */
  readonly bytes: Buffer;
}

export interface CloudTicket {
  readonly id: string;
  /**
   * Ownership is decided by comparing this reference, so it must be the very object that the relay
   * gives for a request.
   */
  readonly account: CloudAccount;
  readonly title: string;
  readonly category: string;
  readonly description: string;
  /** What the user agreed to tell about the computer. */
  readonly encryptedLogs: string | undefined;
  readonly files: readonly TicketFile[];
  /**
   * Oldest first, and empty for a new ticket: the description is not repeated as a message.
   */
  readonly messages: CloudMessage[];
  status: string;
  /**
   * Stays null until the user rates the ticket, and a later rating replaces an earlier one.
   */
  rating: { score: number; ces: number | null; comment: string | null } | null;
}

interface CloudMessage {
  readonly id: string;
  readonly content: string;
  readonly createdAt: string;
  readonly sender: { readonly role: string; readonly fullName: string };
}

export interface Support extends Area {
  /** Newest first. */
  readonly tickets: readonly CloudTicket[];
  /** By e-mail address. */
  readonly reviews: ReadonlyMap<string, object>;
  /** Answers as the support staff, and gives the ticket a status. */
  answer(ticket: CloudTicket, content: string, status?: string): void;
}

/** The tickets of the users, their messages and ratings. */
export function createSupport(relay: Pick<Relay, 'of'>): Support {
  const tickets: CloudTicket[] = [];
  const reviews = new Map<string, object>();

  // Finds the ticket named in the path, for its owner alone. An unknown id leaves the ticket
  // undefined, which differs from the account too, so a missing ticket and one of another user end
  // in the same 404.
  const ticketOf = (request: CloudRequest): CloudTicket => {
    const { account } = relay.of(request);
    const ticket = tickets.find((one) => one.id === request.params['ticket']);
    if (ticket?.account !== account) throw new Refusal(404, 'There is no such ticket.');
    return ticket;
  };
  const write = (ticket: CloudTicket, content: string, role: string, fullName: string) => {
    const message = {
      id: randomUUID(),
      content,
      createdAt: new Date().toISOString(),
      sender: { role, fullName },
    };
    // The stored object is also the one returned, so the reply to a request shows the same id and
    // time as a later listing.
    ticket.messages.push(message);
    return message;
  };

  return {
    tickets,
    reviews,
    // Without a status the ticket waits for the user. A message from the user, by contrast, leaves
    // the status as it was.
    answer(ticket, content, status = 'WAITING_ON_USER') {
      write(ticket, content, 'ADMIN', 'Grace');
      ticket.status = status;
    },
    routes: {
      'GET /api/v1/relay/support/tickets': (request) => {
        const { account } = relay.of(request);
        const asked = request.url.searchParams;
        // Pages count from zero. Page 1 with size 10 takes the matches from index 10 up to, but
        // not including, 20.
        const [page, size] = [Number(asked.get('page') ?? 0), Number(asked.get('size') ?? 10)];
        const query = asked.get('query')?.toLowerCase() ?? '';
        // A filter that was not sent falls back to the ticket's own value and so matches whatever
        // that is. A missing query becomes the empty string, which every text includes.
        const found = tickets.filter(
          (one) =>
            one.account === account &&
            one.status === (asked.get('status') ?? one.status) &&
            one.category === (asked.get('category') ?? one.category) &&
            `${one.title} ${one.description}`.toLowerCase().includes(query),
        );
        // The totals count all matches, not just those on this page: 23 matches with size 10 give
        // 3 pages, and no matches give 0.
        return data({
          content: found.slice(page * size, (page + 1) * size).map(recordOf),
          number: page,
          size,
          totalElements: found.length,
          totalPages: Math.ceil(found.length / size),
        });
      },

      'POST /api/v1/relay/support/tickets': (request) => {
        const { account } = relay.of(request);
        const { title, category, description, encryptedLogs, screenshots = [] } = request.body;
        const files = screenshots.map(
          ({ name, mimeType, size, dataBase64 }: Record<string, string>) => {
            // Decoding base64 skips bad characters instead of throwing, so damaged content shows
            // only in the length compared next.
            const bytes = Buffer.from(dataBase64 ?? '', 'base64');
            if (bytes.length !== Number(size)) throw new Refusal(400, `${name} is not whole.`);
            return { name, mimeType, bytes };
          },
        );
        // Built only after every screenshot has passed its check, so a refused request leaves no
        // ticket behind.
        const ticket = {
          id: randomUUID(),
          account,
          title,
          category,
          description,
          encryptedLogs,
          files,
          messages: [],
          status: 'OPEN',
          rating: null,
        };
        // Adding at the front keeps the list newest first, which the paging relies on since it
        // does not sort.
        tickets.unshift(ticket);
        // The record carries neither the logs nor the account. Tests read those from the ticket
        // itself.
        return data(recordOf(ticket));
      },

      'GET /api/v1/relay/support/tickets/:ticket': (request) => data(recordOf(ticketOf(request))),

      'GET /api/v1/relay/support/tickets/:ticket/messages': (request) =>
        data(ticketOf(request).messages),

      'POST /api/v1/relay/support/tickets/:ticket/messages': (request) => {
        const ticket = ticketOf(request);
        return data(write(ticket, request.body['content'], 'USER', ticket.account.displayName));
      },

      'GET /api/v1/relay/support/tickets/:ticket/rating': (request) =>
        data(ticketOf(request).rating),

      'POST /api/v1/relay/support/tickets/:ticket/rating': (request) => {
        const { score, ces, comment } = request.body;
        // The assignment yields the new rating, so it is stored and sent back in one step.
        return data((ticketOf(request).rating = { score, ces, comment }));
      },

      'GET /api/v1/relay/product-review': (request) =>
        data(reviews.get(relay.of(request).account.email)),

      'POST /api/v1/relay/product-review': (request) => {
        // There is one review for each address, so sending another replaces the first.
        reviews.set(relay.of(request).account.email, request.body);
        return data(request.body);
      },
    },
  };
}

/** A ticket as Orvane gets it. */
const recordOf = ({ id, title, category, description, status, rating, files }: CloudTicket) => ({
  id,
  title,
  category,
  description,
  status,
  score: rating?.score ?? null,
  commentsAllowed: true,
  screenshots: files.map(({ name }) => `https://files.example/${id}_${encodeURIComponent(name)}`),
});
