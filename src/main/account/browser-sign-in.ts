/*
 * Turns a visit to the cloud service's sign-in page into an `Account`. A listener on this machine
 * is opened first, because its address is part of the page's address; the browser then brings a
 * code back to it, and the code is exchanged for the account. One promise joins the possible ends:
 * the exchange, a listener that gives up, and a cancellation. Whichever settles it first decides,
 * and the listener is closed in each case.
 */
import { randomBytes } from 'node:crypto';

import { orvaneFetch } from '#node/network/outbound-fetch';

import type { Account } from '../core/account';
import { listenForCallback } from '../http/callback-listener';
import { createPkcePair } from '../http/proof-key';
import { readResponseTextCapped } from '../http/read-response';
import { privateCloudAddress } from '../network/cloud-address';
import { loadPicture } from './picture';

const EXCHANGE_TIMEOUT_MS = 20_000;
const MOST_BYTES = 1_000_000;

const PAGE = {
  path: '/account/callback',
  title: 'You are signed in',
  message: 'Go back to Orvane to continue. You can close this window.',
};

interface SignInOptions {
  readonly machineId: string;
  /** Receives the address of the page on which the user signs in. */
  readonly onPage: (address: string) => void;
  /** Its reason is what the sign-in fails with. */
  readonly cancelled: AbortSignal;
}

/** Has the user sign in on a page of the cloud service, which sends the browser back to this machine. */
export async function signInThroughBrowser({
  machineId,
  onPage,
  cancelled,
}: SignInOptions): Promise<Account> {
  // Ties the callback to this attempt: an answer with any other state is turned away.
  const state = randomBytes(32).toString('base64url');
  // Only the challenge travels through the browser. The verifier stays here until the exchange, so
  // a code alone is not enough.
  const { verifier, challenge } = createPkcePair();
  const { promise: account, resolve, reject } = Promise.withResolvers<Account>();
  // It may fail before anybody waits for it.
  account.catch(() => {});
  let isAwaited = true;

  // The handler uses `listener` before it is assigned, which works because the state leaves this
  // function only with the page, and that is built later.
  const listener = await listenForCallback(
    async (url) => {
      const answer = URL.parse(url);
      const isOurs = answer?.pathname === PAGE.path && answer.searchParams.get('state') === state;
      // Throws without rejecting `account`, so a stray callback gets an error page while the
      // attempt goes on waiting. An address that cannot be parsed gives null and ends here too.
      if (!isAwaited || !isOurs) {
        throw new Error('Orvane does not wait for this sign-in. Start it again in Orvane.');
      }
      // A code is good for one try, whatever comes of it.
      isAwaited = false;
      try {
        const code = codeIn(answer.searchParams);
        const grant = { code, redirectUri: listener.redirectUri, verifier, machineId };
        // The browser gets its answer only after the exchange, so its page can tell how the
        // sign-in really ended.
        resolve(await exchangeCode(grant, cancelled));
      } catch (error) {
        // The rejection reaches the caller of the sign-in, and the throw below reaches the page in
        // the browser.
        reject(error);
        throw error;
      }
    },
    () => reject(new Error('Orvane could not wait for your browser. Start the sign-in again.')),
    PAGE,
  );
  const giveUp = () => reject(cancelled.reason);
  cancelled.addEventListener('abort', giveUp);
  try {
    // An abort while the listener was being opened fired its event before `giveUp` was attached,
    // so it has to be looked up here.
    cancelled.throwIfAborted();
    const page = privateCloudAddress('/api/v1/desktop/authorize');
    page.search = new URLSearchParams({
      response_type: 'code',
      redirect_uri: listener.redirectUri,
      state,
      code_challenge: challenge,
      code_challenge_method: 'S256',
    }).toString();
    onPage(page.href);
    return await account;
  } finally {
    // A callback that is still under way when the sign-in ends is refused from here on.
    isAwaited = false;
    cancelled.removeEventListener('abort', giveUp);
    listener.close();
  }
}

/**
 * A refusal comes first, even if a code is there too. An empty code counts as none.
 */
function codeIn(answer: URLSearchParams): string {
  if (answer.has('error')) throw new Error('The sign-in was refused in the browser.');
  const code = answer.get('code');
  if (!code) throw new Error('The browser came back without a sign-in. Start it again.');
  return code;
}

interface Grant {
  readonly code: string;
  readonly redirectUri: string;
  readonly verifier: string;
  readonly machineId: string;
}

async function exchangeCode(
  { code, redirectUri, verifier, machineId }: Grant,
  cancelled: AbortSignal,
): Promise<Account> {
  const response = await orvaneFetch(privateCloudAddress('/api/v1/desktop/token'), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
    body: JSON.stringify({ code, code_verifier: verifier, redirect_uri: redirectUri, machineId }),
    // The code is for this address alone.
    redirect: 'error',
    signal: AbortSignal.any([cancelled, AbortSignal.timeout(EXCHANGE_TIMEOUT_MS)]),
  });
  const { text } = await readResponseTextCapped(response, MOST_BYTES, { onOverflow: 'throw' });
  // The body is read before the status is judged, because a refusal may bring its own message. A
  // 403 with a message shows that message; a 502 with '<html>' gives an empty envelope and so the
  // general text with its number.
  const { success, message, data } = readEnvelope(text);
  if (!response.ok || success !== true) {
    throw new Error(
      typeof message === 'string' && message
        ? message
        : `The Orvane account service refused the sign-in (${response.status}). Try again later.`,
    );
  }
  // `Object` turns missing data into an empty object, so the check below fails with a readable
  // message and not a TypeError.
  const { credentialCode, email, displayName, avatarUrl } = Object(data);
  if (typeof credentialCode !== 'string' || !credentialCode || !isText(email)) {
    throw new Error('The Orvane account service did not say who signed in. Try again later.');
  }
  // A blank name falls back to the email. A picture that fails to load becomes undefined and does
  // not fail the sign-in.
  return {
    email: email.trim(),
    displayName: isText(displayName) ? displayName.trim() : email.trim(),
    picture: isText(avatarUrl) ? await loadPicture(avatarUrl, cancelled) : undefined,
    credential: { code: credentialCode, machineId },
  };
}

const isText = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '';

/**
 * Text that is no JSON, and a JSON null, both become an object without fields, which the caller
 * treats as a refusal.
 */
function readEnvelope(text: string): Readonly<Record<string, unknown>> {
  try {
    return Object(JSON.parse(text));
  } catch {
    return {};
  }
}
