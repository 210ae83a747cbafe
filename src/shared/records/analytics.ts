export const ANALYTICS_EVENT_TYPES = [
  'app_first_launch',
  'onboarding_started',
  'onboarding_completed',
  'onboarding_skipped',
  'golden_path_selected',
  'first_value_achieved',
  'assistant_prompt_sent',
  'assistant_response_received',
  'knowledge_indexed',
  'workflow_created',
  'workflow_run_started',
  'workflow_run_completed',
  'app_created',
  'app_run_completed',
  'connector_configured',
  'marketplace_item_viewed',
  'marketplace_item_installed',
  'feedback_opened',
  'feedback_submitted',
  'backup_created',
  'backup_restored',
  'feature_error',
] as const;
export type AnalyticsEventType = (typeof ANALYTICS_EVENT_TYPES)[number];

/** Something that the user did. It never leaves the computer. */
export interface AnalyticsEvent {
  readonly event: AnalyticsEventType;
  /** ISO 8601. */
  readonly timestamp: string;
  readonly durationMs?: number;
  /** What it belongs to, such as "workflow" or "assistant". */
  readonly feature?: string;
  readonly success?: boolean;
  readonly metadata?: Readonly<Record<string, string | number | boolean>>;
  readonly errorCategory?: string;
}

/** What is known since the application started. */
export interface AnalyticsSummary {
  readonly totalEventsTracked: number;
  readonly isTelemetryEnabled: boolean;
  readonly firstLaunchAt: string | null;
  readonly timeToFirstValueMs: number | null;
  readonly activeFunnelStage: 'discovery' | 'activated';
  readonly featureUsageCounts: Readonly<Record<string, number>>;
}
