import type { ResolvedProvider } from '#shared/ai/resolved-provider';

import { policyService } from '../../policy/policy-service';

/** Why the provider must not be asked with this model, if so: the policy denies it, or its key is lost. */
export function refusalOf(
  { id: providerId, providerName, model, keyFault }: ResolvedProvider,
  taskId?: string,
): string | undefined {
  const { outcome, reason } = policyService.evaluate({
    action: 'provider.use',
    context: { providerId, providerName, model: model ?? undefined, taskId },
  });
  return outcome === 'deny' ? `Provider blocked by policy: ${reason}` : keyFault;
}
