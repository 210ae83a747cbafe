import type { LogCalls } from '#shared/logs/log-calls';

import { runThread } from '../runtime/run-thread';
import { readExport, writeExport } from './export-log';
import { readLogFiles } from './log-files';
import { searchLog } from './search-log';
import { writeSupportBundle } from './support-bundle';

const MOST_EXPORTED = 10_000;
const MOST_REPORTED = 300;

runThread<LogCalls>({
  query: ({ folder, recent, query }) => searchLog([...readLogFiles(folder), ...recent], query),
  export: ({ folder, recent, query, exportsFolder }) => {
    const limit = query.limit ?? MOST_EXPORTED;
    const entries = searchLog([...readLogFiles(folder), ...recent], { ...query, limit });
    return writeExport(exportsFolder, entries);
  },
  supportBundle: ({ folder, recent, exportsFolder, facts, folders }) => {
    const query = { level: 'warn', limit: MOST_REPORTED };
    const entries = searchLog([...readLogFiles(folder), ...recent], query);
    return writeSupportBundle(exportsFolder, facts, entries, folders);
  },
  readExport: ({ path, limit }) => readExport(path, limit),
});
