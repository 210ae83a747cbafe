export const AUDIT_EXPORT_PROTOCOLS = ['datadog', 'syslog-tls'] as const;

/** Where the audit trail is copied to, beside this machine. */
export interface AuditExportConfiguration {
  readonly enabled: boolean;
  readonly protocol: (typeof AUDIT_EXPORT_PROTOCOLS)[number];
  /** An HTTPS address for Datadog, a host for syslog. */
  readonly endpoint: string;
  /** For syslog only. */
  readonly port?: number;
  readonly service: string;
  readonly environment: string;
  /** How many events are sent at once. */
  readonly batchSize: number;
  /** How long fewer events than that wait for more. */
  readonly flushIntervalSeconds: number;
}

/** A configuration to store. Without a key, the stored one stays. */
export type AuditExportDraft = Pick<AuditExportConfiguration, 'enabled' | 'protocol' | 'endpoint'> &
  Partial<AuditExportConfiguration> & { readonly apiKey?: string };

export interface AuditExportStatus {
  readonly configuration: AuditExportConfiguration & { readonly hasApiKey: boolean };
  /** Events that wait to be sent. */
  readonly queued: number;
  /** Events that were lost since the start because too many waited. */
  readonly dropped: number;
  /** ISO 8601. */
  readonly lastSuccessAt: string | null;
  readonly lastError: string | null;
}
