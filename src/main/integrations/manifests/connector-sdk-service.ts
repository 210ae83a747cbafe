/*
 * Takes one connector manifest from draft to installed API: it drafts, tests, reviews and
 * installs. Apart from drafting, each step starts from the manifest's text and reads it afresh, so
 * no state is held between calls. The link between review and installation is the digest and the
 * publisher's fingerprint, which the caller passes back. Only the installation writes, and it does
 * so after its checks.
 */
import {
  affectingAdvisories,
  connectorCompatibilityChecks,
  overallStatus,
} from '#shared/connectors/manifest/compatibility-checks';
import type { ConnectionProbeResult } from '#shared/records/api-document';
import type { ConnectorReview } from '#shared/records/connector-package';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';
import { connectorProvenanceService } from '../connector-provenance-service';
import { probeApi } from '../runtime/probe-api';
import { draftManifestFromOpenApi } from './draft-from-document';
import { draftManifestFromGraphQl } from './draft-from-graphql';
import { blockingChecks, installConnector } from './install-connector';
import { readManifestText } from './read-manifest-text';
import { verifyConnectorSignature } from './signatures';
import { trustedPublishers } from './trusted-keys';

interface Installation {
  /** Of the review: nothing else is installed than what was reviewed. */
  readonly expectedDigest: string;
  /**
   * Null and left out mean the same: the review found no signature. A signed manifest is then
   * refused.
   */
  readonly expectedPublisherFingerprint?: string | null | undefined;
  /**
   * Has no effect on an unsigned manifest, which has no key to trust.
   */
  readonly trustPublisher?: boolean | undefined;
}

/** Takes connectors from their manifests to imported APIs. */
export const connectorSdkService = {
  draftManifestFromOpenApi,
  draftManifestFromGraphQl,

  /** Makes one request to the API that a manifest describes. */
  async testConnection(
    manifestText: string,
    {
      credential,
      allowInsecureTls,
    }: { credential?: string | undefined; allowInsecureTls?: boolean | undefined },
  ): Promise<ConnectionProbeResult> {
    // A manifest that can't be read throws here, before a request goes out.
    const { integration } = readManifestText(manifestText);
    const result = await probeApi({ ...integration, credential, allowInsecureTls });
    // An API that couldn't be reached isn't closed: its own result is returned unchanged, so the
    // cause isn't hidden behind advice about credentials.
    const isClosed = result.reachable && !result.authorized;
    // A credential of blanks counts as none. With a real one, or with OAuth, the advice below
    // would mislead, so the result of the probe stands.
    if (!isClosed || credential?.trim() || integration.authType === 'oauth2') return result;
    // Its author has no place to enter a key: that is for those who install it.
    const message =
      integration.authType === 'none'
        ? 'The API answered, but it requires a credential. Choose under "Sign-in" how this connector signs in.'
        : 'The API answered and requires a credential. Whoever installs this connector enters their own.';
    return { ...result, message };
  },

  /** Tells what a connector is and may do. Fails when its signature is wrong. */
  review(manifestText: string): ConnectorReview {
    const { manifest, digest, capabilities } = readManifestText(manifestText);
    const { id, version, name, publisher, description, signature, lifecycle } = manifest;
    const fingerprint = verifyConnectorSignature(manifest);
    const advisories = affectingAdvisories(manifest);
    // A signature's status is looked up by publisher, key id and fingerprint together. Critical
    // advisories are counted in both numbers: three advisories with one critical give 3 and 1. A
    // manifest without a lifecycle counts as active.
    return {
      digest,
      id,
      version,
      name,
      publisher: publisher.name,
      description,
      ...capabilities,
      signatureStatus:
        signature && fingerprint
          ? trustedPublishers.statusOf(
              { publisher: publisher.name, keyId: signature.keyId },
              fingerprint,
            )
          : 'unsigned',
      publisherKeyFingerprint: fingerprint,
      lifecycleStatus: lifecycle?.status ?? 'active',
      affectedAdvisoryCount: advisories.length,
      criticalAdvisoryCount: advisories.filter(({ severity }) => severity === 'critical').length,
      certificationStatus: overallStatus(connectorCompatibilityChecks(manifest)),
      installedMatches: connectorProvenanceService.installedMatches(id),
    };
  },

  install(
    manifestText: string,
    { expectedDigest, expectedPublisherFingerprint = null, trustPublisher = false }: Installation,
  ): StoredApiIntegration {
    const connector = readManifestText(manifestText);
    const { manifest, digest } = connector;
    // Lowered first, so a digest in upper case matches too.
    if (expectedDigest.toLowerCase() !== digest) {
      throw new Error(
        'Connector manifest changed after capability review. Review it again before installation.',
      );
    }
    const fingerprint = verifyConnectorSignature(manifest);
    // Comes before the comparison of publishers, so a revoked connector is reported as blocked
    // even if its publisher differs as well.
    const blocking = blockingChecks(manifest).map(({ title }) => title);
    if (blocking.length > 0) {
      throw new Error(`Connector is blocked by certification: ${blocking.join(', ')}.`);
    }
    // Null takes part in the comparison: null with null lets an unsigned connector through as
    // reviewed, while a signature that was added or dropped since then is refused.
    if (expectedPublisherFingerprint !== fingerprint) {
      throw new Error(
        'Connector publisher identity changed after review. Review it again before installation.',
      );
    }
    // Reached only after the digest, the certification and the publisher have passed, so a refused
    // manifest never makes its key trusted.
    if (trustPublisher && manifest.signature && fingerprint) {
      const { publisher, signature } = manifest;
      trustedPublishers.trust({ publisher: publisher.name, keyId: signature.keyId }, fingerprint);
    }
    // The text is kept exactly as given, and an update reads it back to tell the connector's own
    // parts from the user's.
    return installConnector(connector, {
      publisherKeyFingerprint: fingerprint,
      sourceKind: 'manifest',
      registryId: null,
      manifestText,
    });
  },
};
