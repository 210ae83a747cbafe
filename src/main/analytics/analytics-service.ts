import type { AnalyticsEvent, AnalyticsSummary } from '#shared/records/analytics';

import { onAuditRecorded } from '../audit/audit';
import { createLogger } from '../core/logger';
import { getSettings } from '../settings/settings';
import { usageOf } from './audited-usage';

const MAX_BUFFER_SIZE = 500;
/** Who used one of these has found out what Orvane is for. */
const ACTIVATING_FEATURES = ['workflow', 'assistant'];

const logger = createLogger('analytics');

/** Remembers what the user does while Orvane runs. Nothing of it is stored or sent. */
export class AnalyticsService {
  readonly #events: AnalyticsEvent[] = [];
  #firstLaunchAt: string | undefined;
  #firstValueAt: string | undefined;
  /** Of all events, also those that are no longer kept. */
  readonly #featureCounts = new Map<string, number>();
  #unfollow: (() => void) | undefined;

  /** Counts what the audit log records. */
  start(): void {
    this.#unfollow ??= onAuditRecorded((record) => {
      const event = usageOf(record);
      if (event) this.track(event);
    });
  }

  stop(): void {
    this.#unfollow?.();
    this.#unfollow = undefined;
  }

  track(event: AnalyticsEvent): void {
    if (!getSettings().telemetryEnabled) return;
    const { event: name, timestamp, feature } = event;
    this.#firstLaunchAt ??= timestamp;
    if (name === 'first_value_achieved') this.#firstValueAt ??= timestamp;
    if (feature) this.#featureCounts.set(feature, (this.#featureCounts.get(feature) ?? 0) + 1);
    this.#events.push(event);
    if (this.#events.length > MAX_BUFFER_SIZE) this.#events.shift();
    logger.debug('Analytics event tracked', { event: name, feature });
  }

  getSummary(): AnalyticsSummary {
    const isActivated =
      this.#firstValueAt !== undefined ||
      ACTIVATING_FEATURES.some((feature) => this.#featureCounts.has(feature));
    return {
      totalEventsTracked: this.#events.length,
      isTelemetryEnabled: getSettings().telemetryEnabled,
      firstLaunchAt: this.#firstLaunchAt ?? null,
      timeToFirstValueMs: this.#timeToFirstValue(),
      activeFunnelStage: isActivated ? 'activated' : 'discovery',
      featureUsageCounts: Object.fromEntries(this.#featureCounts),
    };
  }

  #timeToFirstValue(): number | null {
    const time = Date.parse(this.#firstValueAt ?? '') - Date.parse(this.#firstLaunchAt ?? '');
    return Number.isNaN(time) ? null : Math.max(0, time);
  }
}

export const analyticsService = new AnalyticsService();
