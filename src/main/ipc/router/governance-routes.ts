/*
 * Connects the channels for cost and quality settings and for the usage policy to their two
 * services, passing input and answers through unchanged.
 */
import { IPC } from '#shared/channels';

import { costQualityService } from '../../governance/cost-quality-service';
import { policyService } from '../../policy/policy-service';
import { handle } from '../handle';

/** What AI may be used for, and at what cost. */
export function registerGovernanceRoutes(): void {
  handle(IPC.costQuality.status, () => costQualityService.status());
  handle(IPC.costQuality.updateConfiguration, (configuration) =>
    costQualityService.updateConfiguration(configuration),
  );
  // The flag is set here and not read from the request, so this channel cannot ask for anything
  // but a dry run.
  handle(IPC.policy.dryRun, (request) => policyService.evaluate(request, { dryRun: true }));
  handle(IPC.policy.decisions, ({ limit }) => policyService.list(limit));
}
