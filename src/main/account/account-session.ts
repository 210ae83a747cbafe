import type { AccountStatus, SignInAnswer } from '#shared/channels/session';
import { IPC_EVENTS } from '#shared/channels';
import { messageOf } from '#shared/errors';

import { desktop } from '../../desktop/desktop';
import { accountIdentity, type Account } from '../core/account';
import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { signInThroughBrowser } from './browser-sign-in';
import { machineId, storedAccount } from './stored-account';

const log = createLogger('account');

const REFUSED =
  'Orvane no longer accepts this sign-in. Your work on this computer is safe. Sign in again to sync it, publish and reach support.';
const SIGN_IN_LIFE_MS = 10 * 60_000;

/** Other areas do this while the account that is left can still speak for itself. */
type Farewell = () => Promise<unknown>;

interface Attempt {
  readonly cancel: AbortController;
  /** Where the user signs in. */
  page: string | undefined;
}

/** Signs the user in and out. Whoever needs to know who that is asks `accountIdentity`. */
class AccountSession {
  #attempt: Attempt | undefined;
  /** Signed in through the browser, and not entered yet. */
  #ready: Account | undefined;
  #problem: string | null = null;
  #farewell: Farewell = async () => {};

  constructor() {
    accountIdentity.whenRefused(() => eventBus.publish(IPC_EVENTS.sessionChanged, this.status()));
  }

  beforeSignOut(farewell: Farewell): void {
    this.#farewell = farewell;
  }

  /** Takes up the sign-in of the last time. It must come before the data opens. */
  restore(): void {
    try {
      const account = storedAccount.read();
      if (account) accountIdentity.set(account);
    } catch (error) {
      // The file stays: a keyring that is locked now may open at the next start.
      log.warn('Could not read who is signed in', { error });
      this.#problem = messageOf(error);
    }
  }

  status(): AccountStatus {
    const account = accountIdentity.current();
    return {
      signedIn: account !== undefined,
      email: account?.email ?? null,
      displayName: account?.displayName ?? null,
      avatarUrl: account?.picture ?? null,
      problem: account ? (accountIdentity.isRefused() ? REFUSED : null) : this.#problem,
    };
  }

  /** Who would be signed in after the next step, if anybody waits for it. */
  ready(): Account | undefined {
    return this.#ready;
  }

  /** Lets the user sign in in the browser. Nothing changes here before `enter`. */
  async signIn(): Promise<SignInAnswer> {
    if (this.#attempt) return { outcome: 'busy' };
    const cancel = new AbortController();
    const timeout = AbortSignal.timeout(SIGN_IN_LIFE_MS);
    const attempt: Attempt = { cancel, page: undefined };
    this.#attempt = attempt;
    this.#ready = undefined;
    try {
      this.#ready = await signInThroughBrowser({
        machineId: machineId(),
        onPage: (page) => {
          attempt.page = page;
          this.reopenVerification().catch((error: unknown) => cancel.abort(error));
        },
        cancelled: AbortSignal.any([cancel.signal, timeout]),
      });
      return { outcome: 'ready' };
    } catch (error) {
      if (error === CANCELLED) return { outcome: 'cancelled' };
      if (error === timeout.reason) return { outcome: 'expired' };
      throw error;
    } finally {
      this.#attempt = undefined;
    }
  }

  /** Opens the page on which the user signs in, again if need be. */
  async reopenVerification(): Promise<void> {
    const page = this.#attempt?.page;
    if (!page) return;
    try {
      await desktop().system.openAddress(page);
    } catch (cause) {
      throw new Error(
        'Orvane could not open your browser. Set a default browser for this system, then sign in again.',
        { cause },
      );
    }
  }

  /** Also forgets a sign-in that was not entered. */
  cancelSignIn(): void {
    this.#ready = undefined;
    this.#attempt?.cancel.abort(CANCELLED);
  }

  /** Makes the account that signed in the one of this installation. */
  enter(): AccountStatus {
    const account = this.#ready;
    if (!account) throw new Error('This sign-in is over. Start it again.');
    storedAccount.write(account);
    this.#ready = undefined;
    return this.#change(account);
  }

  async signOut(): Promise<AccountStatus> {
    await this.#farewell().catch((error: unknown) =>
      log.warn('Relay disconnect during sign-out failed; clearing local session anyway', { error }),
    );
    storedAccount.remove();
    return this.#change(undefined);
  }

  #change(account: Account | undefined): AccountStatus {
    this.#problem = null;
    accountIdentity.set(account);
    const status = this.status();
    eventBus.publish(IPC_EVENTS.sessionChanged, status);
    return status;
  }
}

const CANCELLED = new Error('The sign-in was cancelled.');

export const accountSession = new AccountSession();
