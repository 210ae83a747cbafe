/*
 * Answers its single channel by calling appInfo afresh on each request.
 */
import * as channels from '#shared/channels/app';

import { appInfo } from '../app-info';
import { routesFor } from '../handle';

export const appRoutes = routesFor(channels, {
  info: () => appInfo(),
});
