import { setImmediate as nextTurn } from 'node:timers/promises';

import type { DashboardCalls } from '#shared/dashboards/query-calls';

import { runThread } from '../runtime/run-thread';
import { describeFields } from './describe-fields';
import { fittingTexts } from './fitting-texts';
import { expectQuery, firstOwnRecords, queryOwnRecords } from './own-records';
import { queryWritten, withPlainDays, withPlainValues, withWrittenValues } from './plain-values';
import { recordsIn } from './records-in';

runThread<DashboardCalls>({
  expect({ data, query, widgetType }) {
    if (data.kind === 'table') expectQuery(data, query, widgetType);
  },
  async query({ data, query, widgetType }) {
    // By then it is known what else is expected.
    await nextTurn();
    const result =
      data.kind === 'table'
        ? queryOwnRecords(data, query, widgetType)
        : queryWritten(recordsIn(data), query, widgetType);
    if (result.type !== 'records') return result;
    // A timeline sorts by its days, and has no buttons that would hand a record on.
    const asWritten = widgetType === 'timeline' ? withPlainDays : withWrittenValues;
    const rows = asWritten(result.rows);
    return { ...result, rows: fittingTexts(rows) };
  },
  describe: ({ data }) =>
    describeFields(
      data.kind === 'table' ? firstOwnRecords(data) : withPlainValues(recordsIn(data)),
    ),
});
