/*
 * Plays the account side of the cloud service in memory: a sign-in through the browser, the
 * credentials that come out of it, and the check of those credentials on later calls. The
 * authorize route stores a grant under a fresh code and sends the browser back with it. The token
 * route uses up that grant and calls issue, and from then on the function of recognises the pair
 * of credential and machine. The maps in the closure hold all state, so it lasts as long as the
 * object that createAccounts returns.
 */
import { createHash, randomUUID } from 'node:crypto';

import { data, Refusal, type Area, type CloudRequest, type HttpReply } from './area';
import { escaped, page } from './html';

export interface CloudAccount {
  readonly email: string;
  readonly displayName: string;
  readonly avatarUrl: string | null;
  /** Whose agents the account works with. */
  organization?: CloudOrganization;
}

export interface CloudOrganization {
  readonly organizationId: string;
  readonly organizationName: string;
  readonly organizationSlug: string;
  readonly organizationStatus: string;
  readonly role: 'OWNER' | 'ORG_ADMIN' | 'ORG_MEMBER';
}

export interface Accounts extends Area {
  readonly byEmail: ReadonlyMap<string, CloudAccount>;
  /** Makes an account, or finds it again. */
  add(email: string, more?: Partial<CloudAccount>): CloudAccount;
  /** A credential as a sign-in gives it out. */
  issue(account: CloudAccount, machineId: string): string;
  /** Who asks, by the credential in the body or in the headers. Refuses everybody else. */
  of(request: CloudRequest): CloudAccount;
  /** Makes credentials useless, as when the user removes a computer on the web. */
  revoke(account: CloudAccount): void;
}

/**
 * What the authorize step remembers for the token step, which must show the verifier behind this
 * challenge and repeat the same redirect address.
 */
interface Grant {
  readonly account: CloudAccount;
  readonly challenge: string;
  readonly redirectUri: string;
}

/** Signs people in through their browser, and knows them by their credential afterwards. */
export function createAccounts(): Accounts {
  const byEmail = new Map<string, CloudAccount>();
  // Keyed by credential code. An account gets another entry with each sign-in, bound to the
  // machine it was issued for.
  const credentials = new Map<string, { account: CloudAccount; machineId: string }>();
  const grants = new Map<string, Grant>();

  const add: Accounts['add'] = (email, more) => {
    // A known e-mail gives back the existing account unchanged, so more counts only the first
    // time. There it is spread last and overrides the defaults.
    const account = byEmail.get(email) ?? {
      email,
      displayName: nameFrom(email),
      avatarUrl: null,
      ...more,
    };
    byEmail.set(email, account);
    return account;
  };
  const issue: Accounts['issue'] = (account, machineId) => {
    const code = `cred-${randomUUID()}`;
    credentials.set(code, { account, machineId });
    return code;
  };
  const of: Accounts['of'] = ({ body, headers }) => {
    const code = body['credentialCode'] ?? headers['x-orvane-credential'];
    const machineId = body['machineId'] ?? headers['x-orvane-machine'];
    const known = credentials.get(String(code));
    // An unknown code makes the left side undefined, which equals a machineId that was not sent;
    // the second test refuses that case too.
    if (known?.machineId !== machineId || !known) {
      throw new Refusal(401, 'This computer is not signed in.');
    }
    return known.account;
  };

  return {
    byEmail,
    add,
    issue,
    of,
    revoke(account) {
      // Accounts are compared by identity, so this needs the very object that add returned.
      for (const [code, one] of credentials) if (one.account === account) credentials.delete(code);
    },
    routes: {
      /** The page on which people say who they are. `email` stands for what they type there. */
      'GET /api/v1/desktop/authorize': ({ url }) => {
        const asked = url.searchParams;
        const [redirectUri, state, challenge] = ['redirect_uri', 'state', 'code_challenge'].map(
          (name) => asked.get(name) ?? '',
        ) as [string, string, string];
        // Only the code flow with an S256 challenge passes, and only with a redirect to loopback
        // that names a port. An empty state or challenge fails as well.
        const sound =
          asked.get('response_type') === 'code' &&
          asked.get('code_challenge_method') === 'S256' &&
          /^http:\/\/127\.0\.0\.1:\d+\//.test(redirectUri) &&
          state &&
          challenge;
        if (!sound) throw new Refusal(400, 'This sign-in was not started by Orvane.');
        const back = new URL(redirectUri);
        back.searchParams.set('state', state);
        // Stands before the e-mail check, because the Refuse button of the form submits the e-mail
        // field too.
        if (asked.get('refuse')) {
          back.searchParams.set('error', 'access_denied');
          return redirect(back);
        }
        const email = asked.get('email');
        if (!email) return signInPage(url);
        const code = randomUUID();
        grants.set(code, { account: add(email), challenge, redirectUri });
        back.searchParams.set('code', code);
        return redirect(back);
      },

      'POST /api/v1/desktop/token': ({ body }) => {
        const code = String(body['code']);
        const grant = grants.get(code);
        // A code is good for one try.
        grants.delete(code);
        // Under S256 the challenge is the SHA-256 of the verifier in base64url, so equality shows
        // that whoever began the sign-in also finishes it.
        const challenge = createHash('sha256')
          .update(String(body['code_verifier']))
          .digest('base64url');
        const redirectUri: unknown = body['redirect_uri'];
        const machineId: unknown = body['machineId'];
        if (
          !grant ||
          grant.challenge !== challenge ||
          grant.redirectUri !== redirectUri ||
          typeof machineId !== 'string' ||
          !machineId
        ) {
          throw new Refusal(400, 'This sign-in has expired. Start it again.');
        }
        const { email, displayName, avatarUrl } = grant.account;
        return data({
          credentialCode: issue(grant.account, machineId),
          email,
          displayName,
          avatarUrl,
        });
      },

      'POST /api/v1/desktop/organization/agents': (request) => {
        const { organization } = of(request);
        if (!organization) return data({ inOrganization: false });
        const sync = { changed: true, agents: [], revision: '1' };
        return data({ inOrganization: true, ...organization, sync });
      },

      /** A picture for accounts that need one. */
      'GET /avatars/:name': ({ params }) => ({
        headers: { 'content-type': 'image/svg+xml' },
        body: `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><rect width="8" height="8" fill="#2a7"/><title>${escaped(params['name'] ?? '')}</title></svg>`,
      }),
    },
  };
}

const redirect = (to: URL): HttpReply => ({ status: 302, headers: { location: to.href } });

function signInPage({ searchParams }: URL): HttpReply {
  // Submitting a form with GET replaces the query of the address, so the parameters of the sign-in
  // travel as hidden fields to reach the authorize route again.
  const fields = [...searchParams]
    .map(
      ([name, value]) => `<input type="hidden" name="${escaped(name)}" value="${escaped(value)}">`,
    )
    .join('');
  return page(
    'Sign in',
    `<form>${fields}
<label>E-mail <input name="email" type="email" value="ada@example.org"></label>
<button>Sign in</button> <button name="refuse" value="1" formnovalidate>Refuse</button></form>`,
  );
}

/** "ada.lovelace@example.org" is Ada Lovelace. */
const nameFrom = (email: string) =>
  email
    .replace(/@.*/, '')
    .split(/[._-]+/)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');
