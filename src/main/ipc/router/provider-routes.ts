/*
 * Connects the provider channels to the provider service and puts one rule in front of it: while
 * an organization manages the agents, the handlers that update, classify by hand, activate or
 * remove refuse before they reach the service. Listing, testing and measuring a model stay open.
 */
import { IPC } from '#shared/channels';

import { organizationContextService } from '../../organization/organization-context-service';
import { measureModel } from '../../providers/measure-model';
import { providerService } from '../../providers/provider-service';
import { handle } from '../handle';

/** The AI providers that the user set up; screens call them agents. */
export function registerProviderRoutes(): void {
  handle(IPC.provider.list, () => providerService.list());
  handle(IPC.provider.update, (agent) => {
    // Must come before the service call, since the refusal works by throwing and cannot undo a
    // write.
    refuseIfOrganizationManaged();
    return providerService.upsert(agent);
  });
  handle(IPC.provider.test, ({ id }) => providerService.testAndRefresh(id));
  handle(IPC.provider.classify, ({ id, model }) => measureModel(id, model));
  handle(IPC.provider.setModelClassifications, ({ id, model, classifications }) => {
    refuseIfOrganizationManaged();
    return providerService.setModelClassifications(id, model, classifications);
  });
  handle(IPC.provider.activate, ({ id }) => {
    refuseIfOrganizationManaged();
    return providerService.activate(id);
  });
  handle(IPC.provider.remove, ({ id }) => {
    refuseIfOrganizationManaged();
    return providerService.remove(id);
  });
}

/**
 * Returns quietly when no organization is in charge and throws otherwise, so callers need no
 * branch of their own.
 */
function refuseIfOrganizationManaged(): void {
  if (!organizationContextService.isManaged()) return;
  const { organizationName } = organizationContextService.current();
  // An empty name counts as no name, because `||` and not `??` picks the fallback.
  throw new Error(
    `AI Agents are managed by ${organizationName || 'your organization'}. An administrator configures them on the Orvane web dashboard. Your personal Agents are kept and return when you leave the organization.`,
  );
}
