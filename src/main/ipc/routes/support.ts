import * as channels from '#shared/channels/support';

import { storeCapture } from '../../support/ticket-attachments';
import { routesFor } from '../handle';

export const supportRoutes = routesFor(channels, {
  attachCapture: storeCapture,
});
