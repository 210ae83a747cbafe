import { setImmediate as nextTurn } from 'node:timers/promises';

import { assertSafeResolvedHost } from '#node/network/destination-guard';
import { outboundFetch } from '#node/network/outbound-fetch';
import { safeOutboundFetch } from '#node/network/safe-outbound-fetch';
import type { AuditEvent } from '#shared/audit-event';
import { messageOf } from '#shared/errors';
import type { AuditExportDraft, AuditExportStatus } from '#shared/governance/audit-export';

import { onAuditRecorded } from '../audit/audit';
import { createLogger } from '../core/logger';
import {
  type AuditExport,
  loadAuditExport,
  normalized,
  storeAuditExport,
} from './audit-export-configuration';
import { cleanText } from './clean-text';
import { sendSyslogTls, toRfc5424 } from './syslog';

const MAX_QUEUE = 1000;
const DATADOG_TIMEOUT_MS = 10_000;
const SYSLOG_DESTINATION_POLICY = { allowLoopback: false };

const log = createLogger('audit-exporter');

/**
 * Copies audit events to a log collector, in batches and in order. Events wait in memory while the
 * collector cannot be reached; when there are too many, the oldest are lost.
 */
export class AuditExporterService {
  readonly #fetch: typeof safeOutboundFetch;
  readonly #sendSyslog: typeof sendSyslogTls;

  #configuration: AuditExport | undefined;
  #queue: AuditEvent[] = [];
  #timer: NodeJS.Timeout | undefined;
  #unsubscribe: (() => void) | undefined;
  /** The batch that is under way. */
  #delivery: Promise<boolean> | undefined;
  #dropped = 0;
  #lastSuccessAt: string | null = null;
  #lastError: string | null = null;

  constructor({ fetch = safeOutboundFetch, sendSyslog = sendSyslogTls } = {}) {
    this.#fetch = fetch;
    this.#sendSyslog = sendSyslog;
  }

  start(): void {
    this.#unsubscribe ??= onAuditRecorded((event) => this.enqueue(event));
    this.#schedule();
  }

  /** Sends what still waits, until the collector refuses. */
  async stop(): Promise<void> {
    // Whatever stops in the same moment may still record an event.
    await nextTurn();
    this.#unsubscribe?.();
    this.#unsubscribe = undefined;
    clearTimeout(this.#timer);
    await this.#delivery;
    while (await this.flush());
  }

  status(): AuditExportStatus {
    const { apiKey, ...configuration } = this.#current();
    return {
      configuration: { ...configuration, hasApiKey: Boolean(apiKey) },
      queued: this.#queue.length,
      dropped: this.#dropped,
      lastSuccessAt: this.#lastSuccessAt,
      lastError: this.#lastError,
    };
  }

  /** Events that wait go to the new collector. */
  updateConfiguration(draft: AuditExportDraft): AuditExportStatus {
    const apiKey = draft.apiKey?.trim() || this.#current().apiKey;
    const configuration = normalized({ ...draft, apiKey });
    storeAuditExport(configuration);
    this.#configuration = configuration;
    this.#schedule();
    return this.status();
  }

  enqueue(event: AuditEvent): void {
    const { enabled, batchSize } = this.#current();
    if (!enabled) return;
    if (this.#queue.length === MAX_QUEUE) {
      this.#queue.shift();
      this.#dropped++;
    }
    this.#queue.push(event);
    if (this.#queue.length >= batchSize) void this.flush();
    else this.#schedule();
  }

  /**
   * Sends one batch, and answers whether it arrived. A failure is kept for the status, and the events
   * for the next attempt.
   */
  async flush(): Promise<boolean> {
    const configuration = this.#current();
    if (this.#delivery || !configuration.enabled) return false;
    const batch = this.#queue.slice(0, configuration.batchSize);
    if (batch.length === 0) return false;
    clearTimeout(this.#timer);
    this.#delivery = this.#send(batch, configuration);
    return this.#delivery.finally(() => {
      this.#delivery = undefined;
      this.#schedule();
    });
  }

  async #send(batch: readonly AuditEvent[], configuration: AuditExport): Promise<boolean> {
    try {
      await this.#deliver(batch, configuration);
      // Some may have been dropped meanwhile.
      const delivered = new Set(batch);
      this.#queue = this.#queue.filter((event) => !delivered.has(event));
      this.#lastSuccessAt = new Date().toISOString();
      this.#lastError = null;
      return true;
    } catch (error) {
      const reason = messageOf(error);
      this.#lastError = cleanText(reason, 500);
      log.warn('SIEM audit delivery failed; events retained for retry', {
        error,
        queued: this.#queue.length,
      });
      return false;
    }
  }

  /** Read on first use, so that a change never meets the defaults in place of what is stored. */
  #current(): AuditExport {
    return (this.#configuration ??= loadAuditExport());
  }

  #schedule(): void {
    clearTimeout(this.#timer);
    const { enabled, flushIntervalSeconds } = this.#current();
    if (!this.#unsubscribe || !enabled || this.#queue.length === 0) return;
    this.#timer = setTimeout(() => void this.flush(), flushIntervalSeconds * 1000).unref();
  }

  #deliver(batch: readonly AuditEvent[], configuration: AuditExport): Promise<void> {
    return configuration.protocol === 'datadog'
      ? this.#sendToDatadog(batch, configuration)
      : this.#sendToSyslog(batch, configuration);
  }

  async #sendToDatadog(batch: readonly AuditEvent[], target: AuditExport): Promise<void> {
    const { endpoint, apiKey = '', service, environment } = target;
    const entries = batch.map(({ id, timestamp, actor, action, oldValue, newValue, source }) => ({
      id,
      timestamp,
      actor,
      action,
      oldValue,
      newValue,
      source,
      ddsource: 'orvane',
      service,
      ddtags: `env:${environment}`,
    }));
    const response = await this.#fetch(
      endpoint,
      {
        method: 'POST',
        headers: { 'content-type': 'application/json', 'DD-API-KEY': apiKey },
        body: JSON.stringify(entries),
        signal: AbortSignal.timeout(DATADOG_TIMEOUT_MS),
      },
      {
        label: 'Audit export endpoint',
        protocols: ['https:'],
        async fetchImpl(address, request) {
          // A page that answers instead, such as a sign-in, has taken nothing.
          if (request.method !== 'POST') {
            throw new Error(
              `The audit export endpoint has moved to ${address.origin}${address.pathname}. Enter its new address.`,
            );
          }
          return outboundFetch(address, request);
        },
      },
    );
    // Nobody reads the answer, and it holds its connection until it is cancelled.
    await response.body?.cancel().catch(() => {});
    if (!response.ok) throw new Error(`Datadog returned HTTP ${response.status}.`);
  }

  async #sendToSyslog(batch: readonly AuditEvent[], target: AuditExport): Promise<void> {
    const { endpoint, port = 0 } = target;
    await assertSafeResolvedHost(endpoint, 'Syslog TLS endpoint', SYSLOG_DESTINATION_POLICY);
    await this.#sendSyslog(endpoint, port, batch.map(toRfc5424));
  }
}

export const auditExporterService = new AuditExporterService();
