import { existsSync } from 'node:fs';
import { join } from 'node:path';

import type { DemoDataCalls } from '#shared/demo-data/demo-data-calls';
import { messageOf } from '#shared/errors';

import { createLogger } from '../../../core/logger';
import { WorkThread } from '../../../workers/work-thread';

const FILE_NAME = 'orvane-analytics-demo.db';
const TIMEOUT_MS = 120_000;

const log = createLogger('demo-analytics-db');

let last: Promise<unknown> = Promise.resolve();

/**
 * The path of the sample database in a folder, with data around today. It is made anew once a day,
 * and keeps the tasks that the user added or changed. When that fails, the previous file stays;
 * null when there is none. Never rejects.
 */
export function ensureDemoDatabase(folder: string, now = new Date()): Promise<string | null> {
  // Two at once would build the same file.
  const request = last.then(() => refresh(join(folder, FILE_NAME), now));
  last = request;
  return request;
}

async function refresh(file: string, now: Date): Promise<string | null> {
  const thread = new WorkThread<DemoDataCalls>('demo-data');
  try {
    const { stamp, editsLost } = await thread.call(
      'refresh',
      { file, now },
      { timeoutMs: TIMEOUT_MS },
    );
    if (editsLost) log.warn('Edited demo tasks could not be carried over', { error: editsLost });
    if (stamp) log.info('Demo analytics database generated', { file, stamp });
    return file;
  } catch (error) {
    log.warn('Demo analytics database could not be generated', { error: messageOf(error) });
    return existsSync(file) ? file : null;
  } finally {
    thread.end();
  }
}
