import { MINUTE, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type { OAuthConnectionStatus } from '#shared/records/integration';

export const events = eventGroup({});

/** The sign-in to imported APIs. */
export const commands = commandGroup('integrations', {
  oauthConfigure: { channel: 'integrations:oauth-configure' },
  oauthStatus: { channel: 'integrations:oauth-status' },
  oauthBegin: { channel: 'integrations:oauth-begin' },
  /** It may wait for a refresh, and then for the provider. */
  oauthRevoke: { channel: 'integrations:oauth-revoke', timeLimit: MINUTE },
});

function configSchema() {
  const address = z.url().max(2000);
  return z.strictObject({
    authorizationUrl: address,
    tokenUrl: address,
    revocationUrl: address.nullish(),
    clientId: z.string().trim().min(1).max(500),
    /** Left out, the stored one stays; an empty one removes it. */
    clientSecret: z.string().max(2000).nullish(),
    scopes: z.array(z.string().trim().min(1).max(300)).max(100),
    extraAuthorizationParams: z.record(z.string(), z.string().max(300)).optional(),
  });
}

export const contracts = () => ({
  oauthConfigure: takes(() =>
    z.object({ integrationId: z.string().min(1), config: configSchema() }),
  ).answers<OAuthConnectionStatus>(),
  oauthStatus: takes(idSchema).answers<OAuthConnectionStatus>(),
  /** Opens the browser, if there is one. `oauthStatus` tells when the user has signed in there. */
  oauthBegin: takes(idSchema).answers<{
    readonly integrationId: string;
    readonly authorizationUrl: string;
    readonly expiresAt: string;
    readonly browserOpened: boolean;
  }>(),
  oauthRevoke: takes(idSchema).answers<OAuthConnectionStatus>(),
});
