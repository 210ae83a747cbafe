import type { DashboardDefinition } from '#shared/dashboards/definition';

/** A dashboard as lists show it. */
export interface DashboardSummary {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly category: string;
  readonly tags: readonly string[];
  readonly isTemplate: boolean;
  readonly enabled: boolean;
  readonly widgetCount: number;
  readonly sectionCount: number;
  readonly showInDashboardList: boolean;
  /** The dashboards that this one leads to, and those that lead here. */
  readonly subDashboardIds: readonly string[];
  readonly parentDashboardIds: readonly string[];
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** A dashboard with its place among the others. */
export interface Dashboard extends DashboardDefinition {
  /** Whether another dashboard leads here. */
  readonly isDrillThroughTarget: boolean;
  readonly parentDashboards: readonly DashboardLink[];
  readonly subDashboards: readonly DashboardLink[];
}

export interface DashboardLink {
  readonly id: string;
  readonly name: string;
}

/** What came of installing the sample dashboards. */
export interface SampleInstallation {
  /** How many were stored. */
  readonly dashboards: number;
  readonly connectors: number;
  /** Whether the database that they read is there. */
  readonly database: boolean;
  /** A sentence for each part that could not be stored. */
  readonly failures: readonly string[];
}
