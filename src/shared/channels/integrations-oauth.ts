import { commandGroup, eventGroup, notYet, takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import type { OAuthConnectionStatus } from '#shared/records/integration';

export const events = eventGroup({});

/** The sign-in to imported APIs. */
export const commands = commandGroup('integrations', {
  oauthConfigure: { channel: 'integrations:oauth-configure' },
  oauthStatus: { channel: 'integrations:oauth-status' },
  oauthBegin: { channel: 'integrations:oauth-begin' },
  oauthRevoke: { channel: 'integrations:oauth-revoke' },
});

export const contracts = () => ({
  oauthConfigure: notYet('Signing in to connected services'),
  oauthStatus: takes(idSchema).answers<OAuthConnectionStatus>(),
  oauthBegin: notYet('Signing in to connected services'),
  oauthRevoke: notYet('Signing in to connected services'),
});
