/*
 * Manages the configured AI agents through providerService. Saved agents pass through
 * redactProvider before they are returned. Changes and draft tests are refused while an
 * organization manages the agents; listing, testing a saved agent and measuring a model remain
 * possible.
 */
import * as channels from '#shared/channels/provider';

import { organizationContextService } from '../../organization/organization-context-service';
import { measureModel } from '../../providers/measure-model';
import { providerService } from '../../providers/provider-service';
import { redactProvider } from '../../providers/typed-headers';
import { routesFor } from '../handle';

export const providerRoutes = routesFor(channels, {
  list: () => providerService.list().map(redactProvider),
  test: ({ id }) => providerService.testAndRefresh(id),
  testDraft: (draft) => {
    // Comes before the service call, as in the other guarded handlers, so a refusal leaves nothing
    // half done.
    refuseIfOrganizationManaged();
    return providerService.testDraft(draft);
  },
  activate: ({ id }) => {
    refuseIfOrganizationManaged();
    return providerService.activate(id).map(redactProvider);
  },
  update: (agent) => {
    refuseIfOrganizationManaged();
    const saved = providerService.upsert(agent);
    // The upsert may yield nothing; that value is passed through rather than redacted.
    return saved && redactProvider(saved);
  },
  remove: ({ id }) => {
    refuseIfOrganizationManaged();
    return providerService.remove(id).map(redactProvider);
  },
  classify: ({ id, model }) => measureModel(id, model),
  setModelClassifications: ({ id, model, classifications }) => {
    refuseIfOrganizationManaged();
    return redactProvider(providerService.setModelClassifications(id, model, classifications));
  },
});

/**
 * Returns quietly when no organization is in charge and throws otherwise, so callers need no
 * result to check.
 */
function refuseIfOrganizationManaged(): void {
  if (!organizationContextService.isManaged()) return;
  const { organizationName } = organizationContextService.current();
  // An empty organization name also falls back to the general wording, because || is used rather
  // than ??.
  throw new Error(
    `AI Agents are managed by ${organizationName || 'your organization'}. An administrator configures them on the Orvane web dashboard. Your personal Agents are kept and return when you leave the organization.`,
  );
}
