import { expect, test } from 'vitest';

import { recordAudit } from '../audit/audit';
import { useTemporaryDatabase } from '../database/database.fixture';
import { updateSettings } from '../settings/settings';
import { AnalyticsService } from './analytics-service';

useTemporaryDatabase();

const at = (second: number) => new Date(Date.UTC(2030, 0, 1, 0, 0, second)).toISOString();

test('tells how long the first useful result took', () => {
  const service = new AnalyticsService();
  expect(service.getSummary()).toMatchObject({ firstLaunchAt: null, timeToFirstValueMs: null });
  service.track({ event: 'app_created', timestamp: at(1), feature: 'Workflow' });
  expect(service.getSummary().activeFunnelStage).toBe('discovery');
  service.track({ event: 'first_value_achieved', timestamp: at(3) });
  service.track({ event: 'first_value_achieved', timestamp: at(9) });
  expect(service.getSummary()).toMatchObject({
    firstLaunchAt: at(1),
    timeToFirstValueMs: 2000,
    activeFunnelStage: 'activated',
  });
});

test('a result from before the first event took no time', () => {
  const service = new AnalyticsService();
  service.track({ event: 'app_created', timestamp: at(5) });
  service.track({ event: 'first_value_achieved', timestamp: at(1) });
  expect(service.getSummary().timeToFirstValueMs).toBe(0);
});

test('keeps 500 events and counts all; without consent it keeps none', () => {
  const service = new AnalyticsService();
  const track = () =>
    service.track({ event: 'workflow_created', timestamp: at(1), feature: 'workflow' });
  for (let event = 0; event < 501; event++) track();
  const summary = service.getSummary();
  updateSettings({ telemetryEnabled: false });
  track();
  expect(summary).toMatchObject({
    totalEventsTracked: 500,
    activeFunnelStage: 'activated',
    featureUsageCounts: { workflow: 501 },
  });
  expect(service.getSummary()).toEqual({ ...summary, isTelemetryEnabled: false });
});

test('counts what the audit log tells, and forgets what it was about', async () => {
  const service = new AnalyticsService();
  service.start();
  recordAudit({ action: 'Workflow Created', newValue: { name: 'Salaries' } });
  recordAudit({ action: 'Worker Lease Acquired' });
  await Promise.resolve();
  service.stop();
  recordAudit({ action: 'Workflow Created' });
  await Promise.resolve();
  expect(service.getSummary()).toMatchObject({
    totalEventsTracked: 1,
    featureUsageCounts: { workflow: 1 },
  });
});
