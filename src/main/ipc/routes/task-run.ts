/*
 * Starts and stops the run of a task and tells how it stands.
 */
import * as channels from '#shared/channels/task-run';

import { runService } from '../../workspaces/run/run-service';
import { routesFor } from '../handle';

export const taskRunRoutes = routesFor(channels, {
  run: ({ id }) => runService.run(id),
  stopRun: ({ id }) => runService.stop(id),
  // Without an id, or with an empty one, all runs are listed.
  runStatus: ({ id }) => (id ? runService.status(id) : runService.list()),
});
