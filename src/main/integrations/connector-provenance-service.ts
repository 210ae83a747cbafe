/*
 * Keeps a JSON record in the settings store for an installed connector, under a key that ends in
 * the integration id. Questions about a connector id therefore scan the whole list, and several
 * integrations may share one connector. Status is worked out on reading, by compiling the stored
 * manifest text again, so no old verdict is kept. Removal depends on its order: read the record,
 * delete it, then look for others of the same connector.
 */
import {
  type CompatibilityCheck,
  connectorCompatibilityChecks,
  overallStatus,
} from '#shared/connectors/manifest/compatibility-checks';
import type {
  ConnectorProvenanceStatus,
  InstalledConnectorMatch,
  PublishableConnector,
} from '#shared/records/connector-package';
import { parseJson } from '#shared/workflow/json-value';

import { now, safeParse } from '../database/client';
import { apiIntegrationRepo } from '../database/repos/api-integration-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import { compileConnectorManifest } from './manifests/compile-connector-manifest';
import { connectorWebhookTemplateService } from './manifests/connector-webhook-template-service';

/** Which connector an imported API was installed from, with the very manifest. */
export interface ConnectorProvenance extends Pick<
  ConnectorProvenanceStatus,
  | 'integrationId'
  | 'connectorId'
  | 'version'
  | 'publisherKeyFingerprint'
  | 'sourceKind'
  | 'registryId'
  | 'installedAt'
> {
  /**
   * The full text is kept because checksOf compiles it again later and publishable hands it out
   * unchanged.
   */
  readonly manifestText: string;
}

const PREFIX = 'connector.provenance.v1.';

/**
 * Text that cannot be parsed becomes null: `get` then reports no record, and `list` drops the
 * entry.
 */
const parseRecord = (text: string) => safeParse<ConnectorProvenance | null>(text, null);

/** Remembers where installed connectors came from. */
export const connectorProvenanceService = {
  record(installed: Omit<ConnectorProvenance, 'installedAt'>): void {
    // The time comes after the spread, so nothing in `installed` can replace it.
    const record: ConnectorProvenance = { ...installed, installedAt: now() };
    settingsRepo.set(PREFIX + installed.integrationId, JSON.stringify(record));
  },

  get(integrationId: string): ConnectorProvenance | null {
    const stored = settingsRepo.get(PREFIX + integrationId);
    return stored === undefined ? null : parseRecord(stored);
  },

  /** For an imported API that is removed. What its connector knew goes with the last of them. */
  remove(integrationId: string): void {
    // Has to be read before the removal, as the connector id stands in the record itself.
    const record = connectorProvenanceService.get(integrationId);
    settingsRepo.remove(PREFIX + integrationId);
    // Counts what is left after the removal. With two integrations of one connector, removing the
    // first leaves one record and the webhook template stays; removing the second leaves none, and
    // the template goes too.
    if (record && recordsOf(record.connectorId).length === 0) {
      connectorWebhookTemplateService.remove(record.connectorId);
    }
  },

  list: (): ConnectorProvenance[] =>
    settingsRepo.startingWith(PREFIX).flatMap((text) => parseRecord(text) ?? []),

  /** The imported API that a connector became when it was installed. */
  installedIntegrationId: (connectorId: string): string | undefined =>
    recordsOf(connectorId).find(({ integrationId }) => apiIntegrationRepo.get(integrationId))
      ?.integrationId,

  // A caller that asks about many connectors can pass a list it has already read, which saves a
  // read of the store for each.
  installedMatches: (
    connectorId: string,
    records: readonly ConnectorProvenance[] = connectorProvenanceService.list(),
  ): InstalledConnectorMatch[] =>
    recordsOf(connectorId, records).map(({ integrationId, version, sourceKind }) => ({
      integrationId,
      integrationName: apiIntegrationRepo.get(integrationId)?.name ?? null,
      installedVersion: version,
      sourceKind,
    })),

  /** Judges each by today: its publisher's support may have ended since. */
  statusList: (): ConnectorProvenanceStatus[] =>
    connectorProvenanceService.list().map(({ manifestText, ...record }) => {
      // A record may outlive its integration. It is still listed then, with a null name and as not
      // enabled.
      const integration = apiIntegrationRepo.get(record.integrationId);
      const currentChecks = checksOf(manifestText);
      return {
        ...record,
        integrationName: integration?.name ?? null,
        integrationEnabled: integration?.enabled ?? false,
        currentCertificationStatus: overallStatus(currentChecks),
        currentChecks,
      };
    }),

  publishable(integrationId: string): PublishableConnector {
    const record = connectorProvenanceService.get(integrationId);
    const integration = apiIntegrationRepo.get(integrationId);
    if (!record || !integration) return { publishable: false, reason: 'not-a-connector' };
    const { name, description } = integration;
    return { publishable: true, name, description, manifestText: record.manifestText };
  },
};

const recordsOf = (
  connectorId: string,
  records: readonly ConnectorProvenance[] = connectorProvenanceService.list(),
) => records.filter((record) => record.connectorId === connectorId);

function checksOf(manifestText: string): CompatibilityCheck[] {
  try {
    return connectorCompatibilityChecks(compileConnectorManifest(parseJson(manifestText)).manifest);
  } catch {
    // One failed check takes the place of the exception, so a single bad manifest does not stop
    // `statusList` for the others. This also covers text that is valid JSON but no longer meets
    // the schema.
    return [
      {
        id: 'stored-manifest',
        category: 'manifest',
        status: 'fail',
        title: 'Stored manifest unreadable',
        message: 'The manifest recorded at install time could no longer be parsed.',
      },
    ];
  }
}
