/*
 * Takes in analytics events and serves their summary; tracking answers a fixed ok, not the
 * service's own result.
 */
import * as channels from '#shared/channels/analytics';

import { analyticsService } from '../../analytics/analytics-service';
import { routesFor } from '../handle';

export const analyticsRoutes = routesFor(channels, {
  track: (event) => {
    analyticsService.track(event);
    return { ok: true } as const;
  },
  summary: () => analyticsService.getSummary(),
});
