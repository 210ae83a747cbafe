/*
 * Manages email triggers and keeps the poller in step when one is created or changed.
 */
import * as channels from '#shared/channels/email-trigger';

import { emailPoller } from '../../email/email-poller';
import { emailTriggerService } from '../../email/email-trigger-service';
import { routesFor } from '../handle';

export const emailTriggerRoutes = routesFor(channels, {
  list: () => emailTriggerService.list(),
  create: (input) => {
    const trigger = emailTriggerService.create(input);
    // Must follow the service call, so the poller sees the stored trigger; if creating throws, the
    // poller is left alone.
    emailPoller.followChanges();
    return trigger;
  },
  update: ({ id, patch }) => {
    const trigger = emailTriggerService.update(id, patch);
    emailPoller.followChanges();
    return trigger;
  },
  remove: ({ id }) => {
    emailTriggerService.remove(id);
    return { id };
  },
  test: ({ id }) => emailTriggerService.test(id),
  // Waits for one poll of this trigger and wraps its result as fired.
  pollNow: async ({ id }) => ({ fired: await emailTriggerService.pollOnce(id) }),
});
