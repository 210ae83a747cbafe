import { executeQueryPipeline } from '#shared/dashboards/query-pipeline';
import type { DashboardCalls } from '#shared/dashboards/query-calls';

import { runThread } from '../runtime/run-thread';
import { describeFields } from './describe-fields';
import { fittingTexts } from './fitting-texts';
import { firstOwnRecords, queryOwnRecords } from './own-records';
import { recordsIn } from './records-in';

runThread<DashboardCalls>({
  query({ data, query, widgetType }) {
    const result =
      data.kind === 'table'
        ? queryOwnRecords(data, query, widgetType)
        : executeQueryPipeline(recordsIn(data), query, widgetType);
    return result.type === 'records' ? { ...result, rows: fittingTexts(result.rows) } : result;
  },
  describe: ({ data }) =>
    describeFields(data.kind === 'table' ? firstOwnRecords(data) : recordsIn(data)),
});
