import {
  MINUTE,
  answers,
  carries,
  commandGroup,
  eventGroup,
  takes,
} from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { SwitchQuestion } from '#shared/quit-prompt';
import type { OrganizationContext } from '#shared/records/organization';

/** Who this installation is signed in as. */
export interface AccountStatus {
  readonly signedIn: boolean;
  readonly email: string | null;
  readonly displayName: string | null;
  /** The picture as a data URL. */
  readonly avatarUrl: string | null;
  /**
   * Why a sign-in that was stored could not be opened at this start. While somebody is signed in: why
   * they have to sign in again.
   */
  readonly problem: string | null;
}

export interface SignInAnswer {
  /** With "ready" the browser is back, and `enter` opens the account's own data. */
  readonly outcome: 'ready' | 'cancelled' | 'expired' | 'busy';
}

export const events = eventGroup({
  /** Somebody signed in or out. */
  sessionChanged: carries<AccountStatus>(),
});

/** The account with which this installation uses the cloud service. */
export const commands = commandGroup('session', {
  status: {},
  /** Opens a page in the browser and answers when the user is done there. */
  signIn: { timeLimit: 12 * MINUTE, slowAfter: 12 * MINUTE },
  reopenVerification: {},
  cancelSignIn: {},
  /** Null when nothing needs to be asked, as the data that is open stays. */
  switchQuestion: {},
  enter: {},
  signOut: {},
  organization: {},
});

export const contracts = () => ({
  status: answers<AccountStatus>(),
  signIn: answers<SignInAnswer>(),
  reopenVerification: answers<void>(),
  cancelSignIn: answers<void>(),
  switchQuestion: takes(() =>
    z.object({ to: z.enum(['account', 'guest']) }),
  ).answers<SwitchQuestion | null>(),
  enter: answers<AccountStatus>(),
  signOut: answers<AccountStatus>(),
  organization: answers<OrganizationContext>(),
});
