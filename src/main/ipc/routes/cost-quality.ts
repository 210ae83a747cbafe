/*
 * Reads and updates the cost and quality settings, leaving checks and storage to the service
 * behind it.
 */
import * as channels from '#shared/channels/cost-quality';

import { costQualityService } from '../../governance/cost-quality-service';
import { routesFor } from '../handle';

export const costQualityRoutes = routesFor(channels, {
  status: () => costQualityService.status(),
  updateConfiguration: (configuration) => costQualityService.updateConfiguration(configuration),
});
