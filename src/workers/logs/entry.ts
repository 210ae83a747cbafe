import type { LogCalls } from '#shared/logs/log-calls';

import { runThread } from '../runtime/run-thread';
import { readExport, writeExport } from './export-log';
import { readLogFiles } from './log-files';
import { searchLog } from './search-log';

const MOST_EXPORTED = 10_000;

runThread<LogCalls>({
  query: ({ folder, recent, query }) => searchLog([...readLogFiles(folder), ...recent], query),
  export: ({ folder, recent, query, exportsFolder }) => {
    const limit = query.limit ?? MOST_EXPORTED;
    const entries = searchLog([...readLogFiles(folder), ...recent], { ...query, limit });
    return writeExport(exportsFolder, entries);
  },
  readExport: ({ path, limit }) => readExport(path, limit),
});
