/*
 * Relays the onboarding steps to onboardingService, and lets a reset through only outside
 * production builds.
 */
import * as channels from '#shared/channels/onboarding';

import { onboardingService } from '../../onboarding/onboarding-service';
import { appInfo } from '../app-info';
import { routesFor } from '../handle';

export const onboardingRoutes = routesFor(channels, {
  status: () => onboardingService.status(),
  saveRole: ({ role }) => onboardingService.saveRole(role),
  complete: (choices) => onboardingService.complete(choices),
  skip: () => onboardingService.skip(),
  reset: () => {
    // Checked here in the main process and before the service is called, so a refused reset
    // changes nothing.
    if (appInfo().isProductionBuild) {
      throw new Error('Onboarding reset is only available in development builds.');
    }
    return onboardingService.reset();
  },
});
