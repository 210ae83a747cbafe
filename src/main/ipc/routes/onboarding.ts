import * as channels from '#shared/channels/onboarding';

import { routesFor } from '../handle';

export const onboardingRoutes = routesFor(channels, {});
