/*
 * Checks how repeated calls of startBackgroundServices behave after a failure in maintenance and
 * after one in automation.
 */
import { afterAll, expect, it, vi } from 'vitest';

import { useTemporaryDatabase } from '../database/database.fixture';
import { taskQueue } from '../engine/task-queue';
import { workspaceCleanupService } from '../workspaces/workspace-cleanup-service';
import { startBackgroundServices } from './services';
import { stopSummaryTick } from './summary-tick';

useTemporaryDatabase();
afterAll(stopSummaryTick);

it('takes up maintenance again after a failure, but interrupted work only once', () => {
  const fail = (message: string) => () => {
    throw new Error(message);
  };
  const tidy = vi.spyOn(workspaceCleanupService, 'start').mockImplementation(() => {});
  const recover = vi.spyOn(taskQueue, 'recover').mockImplementation(fail('No queue.'));
  // Only the first call fails; later ones fall back to the empty implementation above.
  tidy.mockImplementationOnce(fail('No folder.'));

  expect(startBackgroundServices).toThrow('No folder.');
  expect(recover).not.toHaveBeenCalled();
  expect(startBackgroundServices).toThrow('No queue.');
  startBackgroundServices();
  // Cleanup fails in call one and succeeds in call two, which ends its retries. Recovery is
  // reached in call two only, and its failure is not retried in call three.
  expect([tidy, recover].map(({ mock }) => mock.calls.length)).toEqual([2, 1]);
});
