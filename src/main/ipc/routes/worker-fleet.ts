/*
 * Passes requests about worker pools and single workers to the fleet service. Upserts hand over
 * the whole record, removals just its id.
 */
import * as channels from '#shared/channels/worker-fleet';

import { workerFleetService as fleet } from '../../worker-fleet/worker-fleet-service';
import { routesFor } from '../handle';

export const workerFleetRoutes = routesFor(channels, {
  status: () => fleet.status(),
  poolUpsert: (pool) => fleet.upsertPool(pool),
  poolRemove: ({ id }) => fleet.removePool(id),
  workerUpsert: (worker) => fleet.upsertWorker(worker),
  workerRemove: ({ id }) => fleet.removeWorker(id),
});
