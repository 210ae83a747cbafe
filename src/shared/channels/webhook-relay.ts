import { MINUTE, SECOND, answers, commandGroup, eventGroup } from '#shared/commands/declare';
import type { RelayInfo } from '#shared/records/public-access';
import type { WebhookInfo } from '#shared/records/webhook';

export const events = eventGroup({});

/** How webhooks reach this computer from outside: the public tunnel and the relay. */
export const commands = commandGroup('webhook', {
  startTunnel: { timeLimit: 2 * MINUTE, slowAfter: 45 * SECOND },
  stopTunnel: { slowAfter: 15 * SECOND },
  relayInfo: {},
  relayConnect: { timeLimit: 2 * MINUTE, slowAfter: 30 * SECOND },
  relayDisconnect: {},
  relaySync: { timeLimit: 2 * MINUTE, slowAfter: 30 * SECOND },
});

export const contracts = () => ({
  /** Answers when the first try has ended; the answer says why there is no tunnel. */
  startTunnel: answers<WebhookInfo>(),
  stopTunnel: answers<WebhookInfo>(),
  relayInfo: answers<RelayInfo>(),
  /** Needs an account. The relay takes the place of the tunnel. */
  relayConnect: answers<RelayInfo>(),
  relayDisconnect: answers<RelayInfo>(),
  /** Gives every trigger its public address, and fetches what waits. */
  relaySync: answers<RelayInfo>(),
});
