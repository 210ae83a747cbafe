import type { WebhookInfo } from './webhook';

/** How the managed relay stands to this computer. */
export interface RelayInfo {
  readonly enabled: boolean;
  readonly connected: boolean;
  /** Whether the relay is asked for deliveries from time to time. */
  readonly polling: boolean;
  readonly pollInFlight: boolean;
  readonly apiBaseUrl: string;
  /** Where the public addresses of triggers are. */
  readonly publicBaseUrl: string | null;
  readonly deviceId: string;
  /** Null before the first time. */
  readonly lastSyncAt: string | null;
  readonly lastPollAt: string | null;
  /** Why the last poll failed; empty after one that worked. */
  readonly lastError: string | null;
}

/** Whether services reach this computer by the way that is in use. */
export function isDeliveryActive(
  { mode, tunnel }: Pick<WebhookInfo, 'mode' | 'tunnel'>,
  relay: RelayInfo | null,
): boolean {
  if (mode === 'tunnel') return tunnel.status === 'on';
  return mode === 'relay' && Boolean(relay?.connected && relay.publicBaseUrl && !relay.lastError);
}
