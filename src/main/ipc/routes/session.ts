/*
 * Handles signing in and out, moving between profiles, and the organization of the current user. A
 * sign-in lasts as long as the window waits for it: the request's abort signal cancels it. Before
 * a switch, the window can ask for the question to put to the user.
 */
import * as channels from '#shared/channels/session';
import { buildSwitchQuestion } from '#shared/quit-prompt';

import { accountSession } from '../../account/account-session';
import { accountIdentity } from '../../core/account';
import { profileService } from '../../core/profiles';
import { organizationContextService } from '../../organization/organization-context-service';
import { currentQuitActivity } from '../../quit/quit-activity';
import { unsavedEdits } from '../../quit/unsaved-edits';
import { focusMainWindow } from '../../window/main-window';
import { routesFor } from '../handle';

export const sessionRoutes = routesFor(channels, {
  status: () => accountSession.status(),
  signIn: async (_input, { signal }) => {
    // The window that asked is gone: nobody can go on from here.
    const stop = () => accountSession.cancelSignIn();
    signal.addEventListener('abort', stop, { once: true });
    try {
      const answer = await accountSession.signIn();
      // Other outcomes are returned without pulling the main window to the front.
      if (answer.outcome === 'ready') focusMainWindow();
      return answer;
    } finally {
      // Runs on failure too. Otherwise a later abort of this request could cancel a sign-in that
      // someone has started since.
      signal.removeEventListener('abort', stop);
    }
  },
  reopenVerification: () => accountSession.reopenVerification(),
  cancelSignIn: () => accountSession.cancelSignIn(),
  switchQuestion: ({ to }) => {
    // Any target other than the account leaves next undefined, which stands for no account.
    const next = to === 'account' ? accountSession.ready() : undefined;
    // Null tells the window that there is nothing to ask, because the open profile stays.
    if (profileService.staysOpenFor(next)) return null;
    // Either address may be undefined, as when nobody is signed in now.
    const people = { now: accountIdentity.current()?.email, next: next?.email };
    return buildSwitchQuestion(people, currentQuitActivity(), unsavedEdits.what());
  },
  enter: () => accountSession.enter(),
  signOut: () => accountSession.signOut(),
  organization: () => organizationContextService.current(),
});
