import type { CompatibilityCheck } from '#shared/connectors/manifest/compatibility-checks';
import type { ConnectorManifest } from '#shared/connectors/manifest/manifest-fields';
import type { PermissionDiff } from '#shared/connectors/manifest/permission-diff';
import type { ApiMethod } from '#shared/records/api-endpoint';
import type { ConnectorInstallation } from '#shared/records/integration';

/** What a connector will be able to do, for the person who installs it. */
export interface ConnectorCapabilities {
  readonly networkHosts: readonly string[];
  readonly methods: readonly ApiMethod[];
  readonly operationCount: number;
  readonly writesRemoteData: boolean;
  readonly usesManagedOAuth: boolean;
  readonly declaresWebhookTrigger: boolean;
}

/** Whether the user trusted this very key before, another one in its place, or none. */
export type KeyTrust = 'trusted' | 'untrusted-key-changed' | 'untrusted';

type Verdict = CompatibilityCheck['status'];

/** An imported API that this connector became before. */
export interface InstalledConnectorMatch {
  readonly integrationId: string;
  /** Null when it was removed since. */
  readonly integrationName: string | null;
  readonly installedVersion: string;
  readonly sourceKind: ConnectorSourceKind;
}

export type ConnectorSourceKind = 'manifest' | 'registry';

/** A connector as it is shown before somebody installs it. */
export interface ConnectorReview extends ConnectorCapabilities {
  /** Of the reviewed text. Only this text can be installed with it. */
  readonly digest: string;
  readonly id: string;
  readonly version: string;
  readonly name: string;
  readonly publisher: string;
  readonly description: string;
  readonly signatureStatus: KeyTrust | 'unsigned';
  /** Null when it is not signed. */
  readonly publisherKeyFingerprint: string | null;
  readonly lifecycleStatus: NonNullable<ConnectorManifest['lifecycle']>['status'];
  /** Advisories about this version. */
  readonly affectedAdvisoryCount: number;
  readonly criticalAdvisoryCount: number;
  /** A connector that fails cannot be installed. */
  readonly certificationStatus: Verdict;
  /** An installation updates the first of them that is still there. */
  readonly installedMatches: readonly InstalledConnectorMatch[];
}

/** One connector of a registry. */
export interface RegistryConnector extends Pick<
  ConnectorReview,
  | 'id'
  | 'version'
  | 'name'
  | 'publisher'
  | 'operationCount'
  | 'publisherKeyFingerprint'
  | 'certificationStatus'
  | 'usesManagedOAuth'
  | 'declaresWebhookTrigger'
  | 'installedMatches'
> {
  readonly signed: boolean;
}

/** A signed set of connectors as it is shown before somebody installs them all. */
export interface ConnectorRegistryReview {
  readonly digest: string;
  readonly id: string;
  readonly name: string;
  readonly publisher: string;
  readonly generatedAt: string;
  readonly registryKeyFingerprint: string;
  readonly signatureStatus: KeyTrust;
  readonly connectorCount: number;
  readonly operationCount: number;
  readonly writeConnectorCount: number;
  readonly networkHosts: readonly string[];
  /** Without this, and the next, nothing of the registry can be installed. */
  readonly allConnectorsSigned: boolean;
  readonly allConnectorsCertifiable: boolean;
  readonly revokedConnectorCount: number;
  readonly affectedAdvisoryCount: number;
  readonly connectors: readonly RegistryConnector[];
}

/** What is right and wrong with a connector, for its author. */
export interface ConnectorCertificationReport {
  readonly digest: string;
  readonly certifiedAt: string;
  readonly manifest: Pick<ConnectorReview, 'id' | 'version' | 'name' | 'publisher'>;
  readonly certifiable: boolean;
  readonly summary: {
    readonly passed: number;
    readonly warnings: number;
    readonly failed: number;
  };
  readonly checks: readonly CompatibilityCheck[];
  /** Null without an earlier version to compare with. */
  readonly permissionDiff: PermissionDiff | null;
  /** Null without a valid signature. */
  readonly publisherKeyFingerprint: string | null;
}

export interface SignedConnectorPackage {
  readonly manifestText: string;
  readonly digest: string;
  readonly publisherKeyFingerprint: string;
  readonly report: ConnectorCertificationReport;
}

/** A key that signs for a publisher. The first signature makes one that does not exist. */
export interface PublisherKeyStatus {
  readonly publisher: string;
  readonly keyId: string;
  readonly exists: boolean;
  readonly fingerprint: string | null;
}

/** Where an installed connector came from, and what is to be said about it today. */
export interface ConnectorProvenanceStatus extends ConnectorInstallation {
  readonly version: string;
  readonly publisherKeyFingerprint: string | null;
  readonly sourceKind: ConnectorSourceKind;
  readonly registryId: string | null;
  readonly installedAt: string;
  /** Null when the imported API was removed. */
  readonly integrationName: string | null;
  readonly integrationEnabled: boolean;
  readonly currentCertificationStatus: Verdict;
  readonly currentChecks: readonly CompatibilityCheck[];
}

/** What the user would publish of an imported API. */
export type PublishableConnector =
  | { readonly publishable: false; readonly reason: 'not-a-connector' }
  | {
      readonly publishable: true;
      readonly name: string;
      readonly description: string;
      readonly manifestText: string;
    };

/** What a connector says about deliveries of its service, for whoever makes a webhook trigger. */
export interface ConnectorWebhookTemplate extends Pick<
  NonNullable<ConnectorManifest['webhookTrigger']>,
  'name' | 'description' | 'payloadPaths' | 'signature'
> {
  readonly connectorId: string;
  readonly connectorName: string;
  readonly version: string;
  readonly webhookTriggerId: string;
}
