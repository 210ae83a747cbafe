/*
 * Steers the tunnel and the relay, the two ways handled here. The relay client does the
 * connecting, and public access is told of the outcome afterwards.
 */
import * as channels from '#shared/channels/webhook-relay';

import { publicAccess } from '../../webhook/publishing/public-access';
import { webhookRelayClient } from '../../webhook/relay/relay-client';
import { routesFor } from '../handle';

export const webhookRelayRoutes = routesFor(channels, {
  startTunnel: () => publicAccess.startTunnel(),
  stopTunnel: () => publicAccess.stopTunnel(),
  relayInfo: () => webhookRelayClient.info(),
  relayConnect: async () => {
    const info = await webhookRelayClient.connect();
    // Reached only when connecting did not throw, so a failed attempt is never marked as
    // connected.
    publicAccess.markRelayConnected();
    return info;
  },
  relayDisconnect: async () => {
    const info = await webhookRelayClient.disconnect();
    publicAccess.markRelayDisconnected();
    return info;
  },
  relaySync: async () => {
    await webhookRelayClient.syncTriggers();
    webhookRelayClient.start();
    await webhookRelayClient.poll();
    // Read last, so that it tells how things stand after the poll.
    return webhookRelayClient.info();
  },
});
