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

/** How the temporary public tunnel stands. */
export interface TunnelStatus {
  readonly status: 'off' | 'starting' | 'on' | 'error';
  readonly url: string | null;
  readonly error: string | null;
  /** It has another address than before, and tries to get the old one back. */
  readonly reclaiming: boolean;
}

/** Which way deliveries come in; "local" when only this computer reaches the triggers. */
export type PublishMode = 'local' | 'tunnel' | 'relay';

/** At which address outside services reach this computer, and by which way. */
export interface WebhookInfo {
  readonly baseUrl: string;
  readonly localUrl: string;
  readonly mode: PublishMode;
  readonly port: number;
  /** Whether Orvane answers on the port. */
  readonly running: boolean;
  readonly tunnel: TunnelStatus;
  readonly tunnelStableUrl: string | null;
}
