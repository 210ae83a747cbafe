import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { policyService } from '../../policy/policy-service';

/** Why the governance policy keeps the provider with its model from being used, if it does. */
export function policyRefusalOf(
  { id: providerId, providerName, model }: ResolvedProvider,
  taskId?: string,
): string | undefined {
  const { outcome, reason } = policyService.evaluate({
    action: 'provider.use',
    context: { providerId, providerName, model: model ?? undefined, taskId },
  });
  return outcome === 'deny' ? `Provider blocked by policy: ${reason}` : undefined;
}
