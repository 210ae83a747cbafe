/*
 * Turns the dashboard counts into the data for the cards and links of the start page. Both
 * functions are pure: they read the counts they are given and build a new list on each call, so a
 * caller can run them again whenever the counts change. Where several figures lead to the same
 * screen, the query parameters tell the lists apart.
 */
import type { Params } from '@angular/router';

import type { DashboardMetrics } from '#shared/channels/metrics';

import type { IconName } from '../../kit/icon/icons';

interface Stat {
  readonly label: string;
  /**
   * A string is shown as it is, which the success rate uses to arrive rounded.
   */
  readonly value: number | string;
  readonly icon: IconName;
  readonly accent: string;
  readonly route: string;
  /**
   * Left out where the route alone names the list, as for workflows.
   */
  readonly queryParams?: Params;
}

/** What runs and what there is, each with the list that it counts. */
export function statsOf(counts: DashboardMetrics, buildSuccessRate: number): readonly Stat[] {
  // The failure card takes the danger colour from the first failure on and stays muted at 0. The
  // success rate is expected as a fraction: 0.873 becomes 87.3, is rounded to 87 and shown as
  // "87", with the percent sign in the label.
  return [
    {
      label: 'Active tasks',
      value: counts.activeTasks,
      icon: 'activity',
      accent: 'var(--qx-data-info)',
      route: '/tasks',
      queryParams: { status: 'ACTIVE' },
    },
    {
      label: 'Queued',
      value: counts.queuedTasks,
      icon: 'clock',
      accent: 'var(--qx-data-muted)',
      route: '/tasks',
      queryParams: { status: 'QUEUED' },
    },
    {
      label: 'Completed',
      value: counts.completedTasks,
      icon: 'check-circle',
      accent: 'var(--qx-data-success)',
      route: '/tasks',
      queryParams: { status: 'COMPLETED' },
    },
    {
      label: 'Failed',
      value: counts.failedTasks,
      icon: 'alert',
      accent: counts.failedTasks > 0 ? 'var(--qx-data-danger)' : 'var(--qx-text-muted)',
      route: '/tasks',
      queryParams: { status: 'FAILED' },
    },
    {
      label: 'Workflows',
      value: counts.workflowCount,
      icon: 'workflow',
      accent: 'var(--qx-text-muted)',
      route: '/workflows',
    },
    {
      label: 'Schedules',
      value: counts.scheduleCount,
      icon: 'scheduler',
      accent: 'var(--qx-text-muted)',
      route: '/tasks',
      queryParams: { type: 'scheduled' },
    },
    {
      label: 'Schedules on',
      value: counts.enabledScheduleCount,
      icon: 'play',
      accent: 'var(--qx-text-muted)',
      route: '/tasks',
      queryParams: { status: 'ENABLED' },
    },
    {
      label: 'Build success %',
      value: Math.round(buildSuccessRate * 100).toLocaleString(),
      icon: 'check-square',
      accent: 'var(--qx-text-muted)',
      route: '/analytics',
    },
  ];
}

/** What the workspace holds besides. */
export function workspaceLinksOf(counts: DashboardMetrics) {
  // `as const` keeps the icons and routes as literal types. Without it they would widen to
  // `string`, and an icon could no longer be passed where an `IconName` is required.
  return [
    { label: 'Projects', count: counts.projectCount, icon: 'layers', route: '/projects' },
    { label: 'Apps', count: counts.appCount, icon: 'apps', route: '/apps' },
    { label: 'Knowledge', count: counts.knowledgeCount, icon: 'book-open', route: '/knowledge' },
    { label: 'Connectors', count: counts.connectorCount, icon: 'link', route: '/integrations' },
  ] as const;
}
