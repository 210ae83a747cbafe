import {
  type CompatibilityCheck,
  connectorCompatibilityChecks,
} from '#shared/connectors/manifest/compatibility-checks';
import type { ConnectorManifest } from '#shared/connectors/manifest/manifest-fields';

import { withTransaction } from '../../database/client';
import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';
import {
  type ConnectorProvenance,
  connectorProvenanceService,
} from '../connector-provenance-service';
import { managedOAuthService } from '../managed-oauth-service';
import { connectorCategoryService } from '../records/connector-category-service';
import { saveIntegration } from '../records/integration-records';
import type { CompiledConnector } from './compile-connector-manifest';
import { connectorWebhookTemplateService } from './connector-webhook-template-service';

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
    const { id: connectorId, version } = manifest;
    const installedId = connectorProvenanceService.installedIntegrationId(connectorId);
    const category = connectorCategoryService.resolveCategoryName(integration.category);
    const saved = saveIntegration(
      { ...integration, category, ...(installedId && { id: installedId }) },
      { isInstall: true },
    );
    if (oauth2Config) managedOAuthService.configureFromConnector(saved.id, oauth2Config);
    connectorWebhookTemplateService.recordFromManifest(manifest);
    connectorProvenanceService.record({ integrationId: saved.id, connectorId, version, ...source });
    return saved;
  });

/** What stands against an installation. */
export const blockingChecks = (manifest: ConnectorManifest): CompatibilityCheck[] =>
  connectorCompatibilityChecks(manifest).filter(({ status }) => status === 'fail');
