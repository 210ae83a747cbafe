// What lists of tasks cost in a database of 10,000 tasks, each with a workflow of 30 KB, and how that
// grows from 1,000 tasks. Run it with `node bench/task-lists.mjs`.
import './own-node.mjs';

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { build } from 'esbuild';

const folder = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
// Both variables are set before the bundle is imported, for code that reads them on loading.
process.env.ORVANE_SMOKE_USER_DATA = folder;
process.env.ORVANE_E2E_TEST = '1';

const outfile = join(folder, 'bench.mjs');
// One bundle holds the client and the repository, so the queries run on the database that
// initDatabase opens here.
await build({
  stdin: {
    contents: `
      export { closeDatabase, initDatabase, withTransaction } from './src/main/database/client';
      export { taskRepo } from './src/main/database/repos/task-repo';`,
    resolveDir: join(import.meta.dirname, '..'),
  },
  bundle: true,
  platform: 'node',
  format: 'esm',
  outfile,
});
const { closeDatabase, initDatabase, taskRepo, withTransaction } = await import(
  pathToFileURL(outfile).href
);

/**
 * The functions name no database and use the one that is open. Their order matters, because the
 * results are matched to these names by index.
 */
const LISTS = {
  'the newest 500': () => taskRepo.list(),
  'the queued ones': () => taskRepo.list('QUEUED'),
  'the runs of an app': () => taskRepo.listByApp('AP1'),
  'the runs of a workflow': () => taskRepo.listByWorkflow('WF1'),
  'a count by status': () => taskRepo.countByStatus(['QUEUED', 'EXECUTING']),
  'the figures of all apps': () => taskRepo.appRunStats(),
  'the figures of all workflows': () => taskRepo.workflowRunStats(),
};

/**
 * The work has to be synchronous: a promise would be timed only until it was returned. Of 20
 * sorted times this takes index 10; an odd number of runs would give no whole index.
 */
function milliseconds(work) {
  const times = Array.from({ length: 20 }, () => {
    const start = performance.now();
    work();
    return performance.now() - start;
  });
  return times.sort((a, b) => a - b)[times.length / 2];
}

function measure(count) {
  initDatabase({ filePath: join(folder, `${count}.db`) });
  const workflowSnapshot = JSON.stringify({ steps: 'x'.repeat(30_000) });
  // All tasks are written in one transaction, which spares a commit for each.
  withTransaction(() => {
    // Of 1,000 tasks, 10 are queued, 50 belong to AP1 and 20 to WF1. With 10,000 each of these is
    // ten times as many, so the filtered lists grow along with the table.
    for (let number = 0; number < count; number++) {
      taskRepo.create({
        id: `TK${number}`,
        name: `Task ${number}`,
        workflowId: `WF${number % 50}`,
        status: number % 100 === 0 ? 'QUEUED' : 'COMPLETED',
        source: number % 2 === 0 ? 'user' : 'app',
        input: { appId: `AP${number % 20}` },
        workflowSnapshot,
      });
    }
  });
  const times = Object.values(LISTS).map(milliseconds);
  // The database is closed before the next count opens its own file.
  closeDatabase();
  return times;
}

try {
  const small = measure(1000);
  const large = measure(10_000);
  Object.keys(LISTS).forEach((name, index) =>
    console.log(
      `${name}: ${small[index].toFixed(2)} ms of 1,000 tasks, ${large[index].toFixed(2)} ms of 10,000`,
    ),
  );
} finally {
  rmSync(folder, { recursive: true });
}
