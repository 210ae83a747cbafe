import { executeQueryPipeline } from '#shared/dashboards/query-pipeline';
import type { DashboardCalls } from '#shared/dashboards/query-calls';

import { runThread } from '../runtime/run-thread';
import { describeFields } from './describe-fields';
import { firstOwnRecords, queryOwnRecords } from './own-records';
import { recordsIn } from './records-in';

runThread<DashboardCalls>({
  query: ({ data, query, widgetType }) =>
    data.kind === 'table'
      ? queryOwnRecords(data, query, widgetType)
      : executeQueryPipeline(recordsIn(data), query, widgetType),
  describe: ({ data }) =>
    describeFields(data.kind === 'table' ? firstOwnRecords(data) : recordsIn(data)),
});
