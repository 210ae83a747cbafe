import * as channels from '#shared/channels/email-trigger';

import { emailTriggerService } from '../../email/email-trigger-service';
import { routesFor } from '../handle';

export const emailTriggerRoutes = routesFor(channels, {
  list: () => emailTriggerService.list(),
  create: (input) => emailTriggerService.create(input),
  update: ({ id, patch }) => emailTriggerService.update(id, patch),
  remove: ({ id }) => {
    emailTriggerService.remove(id);
    return { id };
  },
  test: ({ id }) => emailTriggerService.test(id),
  pollNow: async ({ id }) => ({ fired: await emailTriggerService.pollOnce(id) }),
});
