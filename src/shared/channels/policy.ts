import { commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { policyActionSchema, policyContextSchema } from '#shared/commands/inputs/governance-policy';
import { z } from '#shared/commands/schema-language';
import type { GovernanceDecision } from '#shared/governance/governance-decision';

export const events = eventGroup({});

/** What AI may be used for: dry runs of the policy, and what it decided. */
export const commands = commandGroup('policy', {
  dryRun: {},
  decisions: {},
});

export const contracts = () => ({
  /** What the policy would say, without anything being done. */
  dryRun: takes(() =>
    z.object({ action: policyActionSchema(), context: policyContextSchema() }),
  ).answers<GovernanceDecision>(),
  /** The newest first. */
  decisions: takes(() => z.object({ limit: z.int().positive().max(200).optional() })).answers<
    readonly GovernanceDecision[]
  >(),
});
