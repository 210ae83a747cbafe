/*
 * Relays scheduled work to schedulerService. Enabling and disabling are two requests to the window
 * but the same service call with a different flag.
 */
import * as channels from '#shared/channels/scheduler';

import { schedulerService } from '../../scheduler/scheduler-service';
import { routesFor } from '../handle';

export const schedulerRoutes = routesFor(channels, {
  create: (input) => schedulerService.create(input),
  update: ({ id, patch }) => schedulerService.update(id, patch),
  delete: ({ id }) => {
    // The id is sent back so that the window knows which entry to drop.
    schedulerService.remove(id);
    return { id };
  },
  list: () => schedulerService.list(),
  enable: ({ id }) => schedulerService.setEnabled(id, true),
  disable: ({ id }) => schedulerService.setEnabled(id, false),
  runNow: ({ id }) => schedulerService.runNow(id),
});
