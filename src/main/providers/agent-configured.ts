import { AiNotConfiguredError } from '#shared/errors';

import { providerService } from './provider-service';

/** Fails when no AI agent is usable. When the agents cannot be read, the work itself will tell. */
export function assertAgentConfigured(message?: string): void {
  let agents: readonly unknown[];
  try {
    agents = providerService.resolveFailoverChain();
  } catch {
    return;
  }
  if (agents.length === 0) throw new AiNotConfiguredError(message);
}
