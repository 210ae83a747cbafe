import { AiNotConfiguredError } from '#shared/errors';

import { organizationAgentProviders } from './organization-agent-providers';
import { providerService } from './provider-service';

/** Whether any AI agent is usable. When the agents cannot be read, the work itself will tell. */
export function hasConfiguredAgent(): boolean {
  try {
    return providerService.resolveFailoverChain().length > 0;
  } catch {
    return true;
  }
}

/** Fails when no AI agent is usable. */
export function assertAgentConfigured(message?: string): void {
  if (hasConfiguredAgent()) return;
  throw new AiNotConfiguredError(
    organizationAgentProviders.isManaged()
      ? 'Your organization has no agent that is switched on. An administrator can change that on the web dashboard.'
      : message,
  );
}
