/*
 * Builds the schemas for a governance policy, for the actions it decides about and for the facts
 * that come with such an action. The policy lists what is allowed, and the context names the
 * provider, model, host or cost in question.
 */
import { z } from '#shared/commands/schema-language';
import {
  DESTRUCTIVE_ACTION_RULES,
  POLICY_MODES,
  PROMOTION_RULES,
} from '#shared/governance/governance-policy';

/**
 * Trimming comes before the length checks, so a name of blanks only is refused and the stored name
 * has no outer spaces. The list may be empty.
 */
const allowedNames = (longest: number) => z.array(z.string().trim().min(1).max(longest)).max(200);

/**
 * `maxEstimatedCostUsd` may be null but not left out; 0 is a valid limit and differs from null.
 */
export const governancePolicySchema = () =>
  z.object({
    mode: z.enum(POLICY_MODES),
    allowedProviderIds: allowedNames(200),
    allowedModels: allowedNames(200),
    allowedOutboundHosts: allowedNames(253),
    destructiveActions: z.enum(DESTRUCTIVE_ACTION_RULES),
    productionPromotion: z.enum(PROMOTION_RULES),
    maxEstimatedCostUsd: z.number().min(0).max(1_000_000).nullable(),
  });

/** What a governance policy decides about. */
export const policyActionSchema = () =>
  z.enum([
    'provider.use',
    'network.request',
    'workflow.step.destructive',
    'promotion.production',
    'cost.run',
  ]);

/**
 * Strict, unlike the policy above: an unknown or misspelt key is an error and is not silently
 * dropped.
 */
export const policyContextSchema = () =>
  z.strictObject({
    providerId: z.string().max(200).optional(),
    providerName: z.string().max(200).optional(),
    model: z.string().max(300).optional(),
    host: z.string().max(253).optional(),
    method: z.string().max(20).optional(),
    stepType: z.string().max(100).optional(),
    stepName: z.string().max(300).optional(),
    taskId: z.string().max(200).optional(),
    workflowId: z.string().max(200).optional(),
    approved: z.boolean().optional(),
    estimatedCostUsd: z.number().min(0).max(1_000_000).optional(),
  });
