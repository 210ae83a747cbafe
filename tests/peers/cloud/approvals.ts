/*
 * Carries requests from a computer to a person and the answers back, through one shared list. A
 * computer posts a request and gets a link; the person submits the form behind it, or a test calls
 * answer directly. The computer then polls for decisions and reports each one as delivered. Its
 * calls are tied to its device through relay.of, while the answer pages go by the id alone.
 */
import { randomUUID } from 'node:crypto';

import { data, Refusal, type Area } from './area';
import { escaped, page } from './html';
import type { Relay } from './relay';

export interface AskedFromAfar {
  readonly id: string;
  readonly deviceId: string;
  /** What Orvane has sent. */
  readonly request: {
    readonly localRequestId: string;
    readonly kind: 'approval' | 'question';
    readonly title: string;
    readonly detail?: string;
    readonly options?: readonly { readonly id: string; readonly label: string }[];
    readonly expiresAt: string;
  };
  /**
   * Open turns into answered or withdrawn. Only answered requests appear among the decisions,
   * until the computer reports them delivered.
   */
  status: 'open' | 'withdrawn' | 'answered' | 'delivered';
  answer?: RemoteAnswer;
}

interface RemoteAnswer {
  readonly decision?: string | undefined;
  readonly choices?: readonly string[];
  readonly text?: string | null;
}

export interface Approvals extends Area {
  /** Oldest first. */
  readonly asked: readonly AskedFromAfar[];
  /** Answers as the user does from the mail. */
  answer(asked: AskedFromAfar, answer: RemoteAnswer): void;
}

/** Asks people by a link what Orvane waits for, and holds their answers until Orvane fetches them. */
export function createApprovals(relay: Pick<Relay, 'of'>): Approvals {
  const asked: AskedFromAfar[] = [];

  const find = (id: string | undefined, deviceId?: string): AskedFromAfar => {
    // Without a deviceId the entry is compared with its own, so the id alone decides, as the
    // answer pages need. With one, a request of another device gets the same 404 as an unknown id.
    const found = asked.find((one) => one.id === id && one.deviceId === (deviceId ?? one.deviceId));
    if (!found) throw new Refusal(404, 'There is no such request.');
    return found;
  };
  const answer: Approvals['answer'] = (one, given) => {
    // Makes the first answer final: a second one, or one after a withdrawal, gets 410 and changes
    // nothing.
    if (one.status !== 'open') throw new Refusal(410, 'This link does not work any more.');
    one.status = 'answered';
    one.answer = given;
  };

  return {
    asked,
    answer,
    routes: {
      'POST /api/v1/relay/approvals': (call) => {
        const { deviceId } = relay.of(call);
        const id = randomUUID();
        const request = call.body as AskedFromAfar['request'];
        asked.push({ id, deviceId, request, status: 'open' });
        return data({ id, emailSent: true, answerUrl: `${call.url.origin}/answers/${id}` });
      },

      'POST /api/v1/relay/approvals/:id/withdraw': (call) => {
        const one = find(call.params['id'], relay.of(call).deviceId);
        // An answer that came before the withdrawal stays and can still be fetched; the call
        // succeeds either way.
        if (one.status === 'open') one.status = 'withdrawn';
        return data();
      },

      'GET /api/v1/relay/approvals/decisions': (call) => {
        const { deviceId } = relay.of(call);
        // Fetching leaves the status alone, so an answer comes with each poll until it is reported
        // delivered, and a reply lost on the way does not lose it.
        return data(
          asked
            .filter((one) => one.deviceId === deviceId && one.status === 'answered')
            .map(({ id, request: { localRequestId, kind }, answer: given }) => ({
              id,
              localRequestId,
              kind,
              ...given,
            })),
        );
      },

      'POST /api/v1/relay/approvals/:id/delivered': (call) => {
        find(call.params['id'], relay.of(call).deviceId).status = 'delivered';
        return data();
      },

      /** In place of the user's mailbox. */
      'GET /answers': () =>
        page(
          'Waiting for you',
          asked
            .filter(({ status }) => status === 'open')
            .map(({ id, request }) => `<p><a href="/answers/${id}">${escaped(request.title)}</a>`)
            .join('') || 'Nothing.',
        ),

      'GET /answers/:id': ({ params, url }) => {
        const one = find(params['id']);
        // A bare link shows the form, and any query counts as the answer. The form sends its text
        // field even when empty, so submitting it never leads back here.
        if (url.search === '') return answerPage(one);
        const given = url.searchParams;
        answer(one, {
          decision: given.get('decision') ?? undefined,
          choices: given.getAll('choice'),
          text: given.get('text'),
        });
        return page('Thank you', 'Orvane goes on.');
      },
    },
  };
}

function answerPage({ request: { kind, title, detail = '', options = [] } }: AskedFromAfar) {
  // Ticked boxes share the name choice, which the route gathers with getAll: ticking a and b gives
  // the choices a and b. A question has no decision button, so its decision stays undefined.
  const choices = options
    .map(
      ({ id, label }) =>
        `<p><label><input type="checkbox" name="choice" value="${escaped(id)}">${escaped(label)}</label>`,
    )
    .join('');
  const buttons =
    kind === 'question'
      ? '<button>Answer</button>'
      : '<button name="decision" value="approve">Approve</button> <button name="decision" value="reject">Reject</button>';
  return page(
    title,
    `<pre>${escaped(detail)}</pre><form>${choices}<p><input name="text"> ${buttons}</form>`,
  );
}
