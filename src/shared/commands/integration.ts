import { IPC } from '#shared/channels';
import { answers, takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import type { ApiIntegration, OAuthConnectionStatus } from '#shared/records/integration';

/** Imported APIs, and the sign-in to them. */
export const integrationCommands = {
  [IPC.integrations.list]: answers<readonly ApiIntegration[]>(),
  [IPC.integrations.oauthStatus]: takes(() => idSchema).answers<OAuthConnectionStatus>(),
};
