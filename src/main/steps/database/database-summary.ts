/*
 * Describes the settings of a database step for display without running it; conditions are told
 * only as configured or none, and a custom statement stands in for an unset table.
 */
import type { JsonRecord } from '#shared/workflow/json-value';

import type { StepSettings } from '../../step-kit/step-settings';

export function databaseSummary(settings: StepSettings): JsonRecord {
  const { type } = settings.step;
  return {
    dataSource: settings.filled('connectionId', '(not selected)'),
    operation: type.replace('DATABASE_', '').toLowerCase(),
    table: settings.shown('table', type === 'DATABASE_SQL' ? 'custom statement' : '(not selected)'),
    conditions: settings.isSet('filters') ? 'configured' : 'none',
    outputKey: settings.key('outputKey', 'databaseResult'),
  };
}
