import * as channels from '#shared/channels/provider';

import { organizationContextService } from '../../organization/organization-context-service';
import { measureModel } from '../../providers/measure-model';
import { providerService } from '../../providers/provider-service';
import { routesFor } from '../handle';

export const providerRoutes = routesFor(channels, {
  list: () => providerService.list(),
  test: ({ id }) => providerService.testAndRefresh(id),
  testDraft: (draft) => {
    refuseIfOrganizationManaged();
    return providerService.testDraft(draft);
  },
  activate: ({ id }) => {
    refuseIfOrganizationManaged();
    return providerService.activate(id);
  },
  update: (agent) => {
    refuseIfOrganizationManaged();
    return providerService.upsert(agent);
  },
  remove: ({ id }) => {
    refuseIfOrganizationManaged();
    return providerService.remove(id);
  },
  classify: ({ id, model }) => measureModel(id, model),
  setModelClassifications: ({ id, model, classifications }) => {
    refuseIfOrganizationManaged();
    return providerService.setModelClassifications(id, model, classifications);
  },
});

function refuseIfOrganizationManaged(): void {
  if (!organizationContextService.isManaged()) return;
  const { organizationName } = organizationContextService.current();
  throw new Error(
    `AI Agents are managed by ${organizationName || 'your organization'}. An administrator configures them on the Orvane web dashboard. Your personal Agents are kept and return when you leave the organization.`,
  );
}
