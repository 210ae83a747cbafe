/*
 * Connects the fleet channels to the fleet service. Pools and workers follow the same pattern: an
 * upsert passes the whole input on as the record, and a removal passes only its `id`.
 */
import { IPC } from '#shared/channels';

import { workerFleetService as fleet } from '../../workers/worker-fleet-service';
import { handle } from '../handle';

/** Where tasks may run, and how many at once. */
export function registerWorkerFleetRoutes(): void {
  handle(IPC.workerFleet.status, () => fleet.status());
  handle(IPC.workerFleet.poolUpsert, (pool) => fleet.upsertPool(pool));
  handle(IPC.workerFleet.poolRemove, ({ id }) => fleet.removePool(id));
  handle(IPC.workerFleet.workerUpsert, (worker) => fleet.upsertWorker(worker));
  handle(IPC.workerFleet.workerRemove, ({ id }) => fleet.removeWorker(id));
}
