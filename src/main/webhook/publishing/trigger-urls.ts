import type { PublishedTrigger, WebhookInfo, WebhookTrigger } from '#shared/records/webhook';

import { webhookTriggerRepo } from '../../database/repos/webhook-trigger-repo';
import { webhookRelayClient } from '../relay/relay-client';
import { publicTunnel } from '../tunnel/public-tunnel';
import { WEBHOOK_PORT } from '../webhook-server';
import { publishSettings } from './publish-settings';

const LOCAL_URL = `http://127.0.0.1:${WEBHOOK_PORT}`;

/** The way by which deliveries come in. What the user chose counts while it is there. */
export function publishMode(): WebhookInfo['mode'] {
  const hasRelay = webhookRelayClient.isConnected();
  const hasTunnel = publishSettings.tunnelEnabled();
  if (hasTunnel && (!hasRelay || publishSettings.chosenMode() === 'tunnel')) return 'tunnel';
  return hasRelay ? 'relay' : 'local';
}

/** While a wanted tunnel is away, its address stays: it will be the same again. */
function effectiveBaseUrl(): string {
  const { url } = publicTunnel.status();
  const awaited = publishSettings.tunnelEnabled() && publishSettings.lastTunnelUrl();
  return url || awaited || LOCAL_URL;
}

/** Where services reach a trigger. Empty while the relay has given it no address. */
export const publicTriggerUrl = ({ id, secret }: WebhookTrigger): string =>
  publishMode() === 'relay'
    ? (webhookRelayClient.relayUrlForTrigger(id) ?? '')
    : `${effectiveBaseUrl()}/hooks/${secret}`;

/** The trigger with the address at which services reach it now. */
export const withUrl = (trigger: WebhookTrigger): PublishedTrigger => ({
  ...trigger,
  url: publicTriggerUrl(trigger),
  autoReconnect: webhookTriggerRepo.hasCredentials(trigger.id),
});

/** What the user sees of public access. */
export const publicAccessInfo = (running: boolean): WebhookInfo => ({
  baseUrl: effectiveBaseUrl(),
  localUrl: LOCAL_URL,
  mode: publishMode(),
  port: WEBHOOK_PORT,
  running,
  tunnel: publicTunnel.status(),
  tunnelStableUrl: publishSettings.lastTunnelUrl(),
});
