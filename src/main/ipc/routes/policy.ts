/*
 * Evaluates a request against the policies as a dry run and lists recorded decisions through
 * policyService.
 */
import * as channels from '#shared/channels/policy';

import { policyService } from '../../policy/policy-service';
import { routesFor } from '../handle';

export const policyRoutes = routesFor(channels, {
  dryRun: (request) => policyService.evaluate(request, { dryRun: true }),
  decisions: ({ limit }) => policyService.list(limit),
});
