/*
 * Writes a checked connector to the database as an imported API, either new or in place of the one
 * it became earlier. For an update it brings together three versions: the new one, the one stored
 * now with the user's changes, and the one the connector brought last time. The API, its OAuth
 * settings, its webhook template and its provenance are saved in one transaction. The last of
 * these is what the next update starts from.
 */
import {
  type CompatibilityCheck,
  connectorCompatibilityChecks,
} from '#shared/connectors/manifest/compatibility-checks';
import type { ConnectorManifest } from '#shared/connectors/manifest/manifest-fields';
import { parseJson } from '#shared/workflow/json-value';

import { withTransaction } from '../../database/client';
import {
  apiIntegrationRepo,
  type StoredApiIntegration,
} from '../../database/repos/api-integration-repo';
import {
  type ConnectorProvenance,
  connectorProvenanceService,
} from '../connector-provenance-service';
import { managedOAuthService } from '../managed-oauth-service';
import { connectorCategoryService } from '../records/connector-category-service';
import type { ApiIntegrationChange } from '../records/integration-change';
import { saveIntegration } from '../records/integration-records';
import { type CompiledConnector, compileConnectorManifest } from './compile-connector-manifest';
import { connectorWebhookTemplateService } from './connector-webhook-template-service';
import { keepOwnParts } from './keep-own-parts';

type Source = Pick<
  ConnectorProvenance,
  'publisherKeyFingerprint' | 'sourceKind' | 'registryId' | 'manifestText'
>;

/**
 * Makes an imported API of a connector, or brings the one up to date that it became before: all of it,
 * or nothing. Whoever calls this has checked the connector.
 */
export const installConnector = (
  { manifest, integration, oauth2Config }: CompiledConnector,
  source: Source,
): StoredApiIntegration =>
  withTransaction(() => {
    const { id: connectorId } = manifest;
    const installedId = connectorProvenanceService.installedIntegrationId(connectorId);
    // An id whose API no longer exists gives null as well, and the connector is then installed as
    // new.
    const installed = installedId ? apiIntegrationRepo.get(installedId) : null;
    // broughtBy resolves the category in the same way, so the old and the new version name it
    // alike when they are merged.
    const version = withKnownCategory(integration);
    // The id comes after the spread, so the update lands on the existing API and whatever refers
    // to that id stays valid.
    const saved = saveIntegration(
      installed
        ? { ...keepOwnParts(version, installed, broughtBy(installed.id)), id: installed.id }
        : version,
      { isInstall: true },
    );
    // Needs the id that saving has just given, so it can't come earlier.
    if (oauth2Config) managedOAuthService.configureFromConnector(saved.id, oauth2Config);
    connectorWebhookTemplateService.recordFromManifest(manifest);
    // Has to follow the merge: broughtBy reads the earlier record of this API, and recording first
    // would make it describe the new version.
    connectorProvenanceService.record({
      integrationId: saved.id,
      connectorId,
      version: manifest.version,
      ...source,
    });
    return saved;
  });

const withKnownCategory = (integration: ApiIntegrationChange): ApiIntegrationChange => ({
  ...integration,
  category: connectorCategoryService.resolveCategoryName(integration.category),
});

/** What the installed version was when it came; nothing when its manifest can't be read any more. */
function broughtBy(integrationId: string): ApiIntegrationChange | undefined {
  const { manifestText = '' } = connectorProvenanceService.get(integrationId) ?? {};
  try {
    // Compiled anew from the stored text, so it shows what the connector brought without what the
    // user has changed since.
    return withKnownCategory(compileConnectorManifest(parseJson(manifestText)).integration);
  } catch {
    // An old manifest that can't be read must not prevent the update, which then goes on without
    // that comparison.
    return undefined;
  }
}

/** What stands against an installation. */
export const blockingChecks = (manifest: ConnectorManifest): CompatibilityCheck[] =>
  connectorCompatibilityChecks(manifest).filter(({ status }) => status === 'fail');
