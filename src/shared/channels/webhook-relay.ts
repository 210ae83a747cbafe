import { MINUTE, SECOND, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** How webhooks reach this computer from outside: the public tunnel and the relay. */
export const commands = commandGroup('webhook', {
  startTunnel: { timeLimit: MINUTE, slowAfter: 45 * SECOND },
  stopTunnel: { slowAfter: 15 * SECOND },
  relayInfo: {},
  relayConnect: {},
  relayDisconnect: {},
  relaySync: {},
});

export const contracts = () => ({
  startTunnel: notYet('Receiving webhooks from outside'),
  stopTunnel: notYet('Receiving webhooks from outside'),
  relayInfo: notYet('Receiving webhooks from outside'),
  relayConnect: notYet('Receiving webhooks from outside'),
  relayDisconnect: notYet('Receiving webhooks from outside'),
  relaySync: notYet('Receiving webhooks from outside'),
});
