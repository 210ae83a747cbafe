/*
 * Turns a draft of the audit export settings into a checked configuration and keeps it in the
 * settings store. Drafts and stored JSON pass through the same checks, which clean texts, clamp
 * numbers and then leave the destination to the rules of its protocol. The API key is one more
 * field in memory, but is stored apart, encrypted. Storing checks nothing itself, so the caller
 * normalizes first; a load that fails gives the defaults, with export switched off.
 */
import { assertSafeDestinationUrl } from '#node/network/destination-guard';
import { isLinkLocalHost, isLoopbackHost } from '#shared/network/hosts';
import type { AuditExportConfiguration, AuditExportDraft } from '#shared/governance/audit-export';

import { decryptSecret, encryptSecret } from '../core/crypto';
import { createLogger } from '../core/logger';
import { withTransaction } from '../database/client';
import { settingsRepo } from '../database/repos/settings-repo';
import { cleanText } from './clean-text';

const CONFIG_KEY = 'governance.audit-export.config.v1';
const SECRET_KEY = 'governance.audit-export.secret.v1';

/** With the key, which must not leave the main process. */
export interface AuditExport extends AuditExportConfiguration {
  readonly apiKey?: string;
}

const DEFAULT_CONFIG: AuditExport = {
  enabled: false,
  protocol: 'datadog',
  endpoint: 'https://http-intake.logs.datadoghq.com/api/v2/logs',
  service: 'orvane-desktop',
  environment: 'desktop',
  batchSize: 50,
  flushIntervalSeconds: 10,
};
const SYSLOG_TLS_PORT = 6514;

const log = createLogger('audit-exporter');

/** The stored configuration. One that is of no use counts as none. */
export function loadAuditExport(): AuditExport {
  try {
    const stored = settingsRepo.get(CONFIG_KEY);
    if (stored === undefined) return DEFAULT_CONFIG;
    const token = settingsRepo.get(SECRET_KEY);
    // Stored values can fail like a draft: an enabled Datadog configuration without its key throws
    // here and ends as the defaults.
    return normalized({ ...JSON.parse(stored), apiKey: token && decryptSecret(token) });
  } catch (error) {
    log.warn('Ignoring invalid stored audit exporter configuration', { error });
    return DEFAULT_CONFIG;
  }
}

export function storeAuditExport({ apiKey, ...configuration }: AuditExport): void {
  withTransaction(() => {
    settingsRepo.set(CONFIG_KEY, JSON.stringify(configuration));
    // A syslog configuration carries no key, so switching to it deletes the stored Datadog key.
    if (apiKey) settingsRepo.set(SECRET_KEY, encryptSecret(apiKey));
    else settingsRepo.remove(SECRET_KEY);
  });
}

/** A sound configuration from a given one, or a failure that says what is wrong with it. */
export function normalized(draft: AuditExportDraft): AuditExport {
  const common = {
    enabled: Boolean(draft.enabled),
    service: cleanText(draft.service ?? '', 100) || DEFAULT_CONFIG.service,
    environment: cleanText(draft.environment ?? '', 100) || DEFAULT_CONFIG.environment,
    batchSize: whole(draft.batchSize, DEFAULT_CONFIG.batchSize, 100),
    flushIntervalSeconds: whole(
      draft.flushIntervalSeconds,
      DEFAULT_CONFIG.flushIntervalSeconds,
      300,
    ),
  };
  return draft.protocol === 'syslog-tls'
    ? { ...common, protocol: 'syslog-tls', ...syslogTarget(draft) }
    : { ...common, protocol: 'datadog', ...datadogTarget(draft) };
}

function datadogTarget({ enabled, endpoint, apiKey }: AuditExportDraft) {
  // Text without a scheme, such as logs.example.org, parses to null and fails the same test as
  // http.
  const address = URL.parse(endpoint.trim());
  if (address?.protocol !== 'https:') {
    throw new Error('Datadog audit export requires an HTTPS endpoint.');
  }
  assertSafeDestinationUrl(address, 'Audit export endpoint');
  const key = apiKey?.trim();
  // Only an enabled export needs its key; the address is checked either way.
  if (enabled && !key) throw new Error('A Datadog API key is required.');
  return { endpoint: address.href, ...(key && { apiKey: key }) };
}

function syslogTarget({ endpoint, port = SYSLOG_TLS_PORT }: AuditExportDraft) {
  const host = endpoint.trim();
  if (host.includes('/') || isLoopbackHost(host) || isLinkLocalHost(host)) {
    throw new Error('Syslog TLS requires a non-local DNS hostname or IP address.');
  }
  const wholePort = Math.floor(port);
  // Negated so that NaN, for which both comparisons are false, is refused too. 0.5 has become 0 by
  // now and fails.
  if (!(wholePort >= 1 && wholePort <= 65_535)) {
    throw new Error('Syslog TLS port must be between 1 and 65535.');
  }
  return { endpoint: host, port: wholePort };
}

function whole(value: number | undefined, fallback: number, highest: number): number {
  // Rounds down before clamping: 0.4 becomes 0 and then 1, while 500 with a highest of 100 becomes
  // 100. Missing or non-finite values take the fallback.
  const number = Number.isFinite(value) ? Math.floor(Number(value)) : fallback;
  return Math.min(Math.max(number, 1), highest);
}
