/*
 * Reviews and installs signed sets of connectors, each given as one JSON text. Both entry points
 * go through the same reader, which limits the size, parses, checks the shape, hashes the text and
 * verifies the signatures, so each call starts from a checked registry. A review hands out a
 * digest and a key fingerprint, and the installation wants both back with the same text, because
 * the service keeps nothing between the two calls. The installation writes only after its checks,
 * in one transaction around all connectors.
 */
import {
  affectingAdvisories,
  connectorCompatibilityChecks,
  overallStatus,
} from '#shared/connectors/manifest/compatibility-checks';
import type { ConnectorRegistryReview, RegistryConnector } from '#shared/records/connector-package';

import { sha256 } from '../../core/crypto';
import { withTransaction } from '../../database/client';
import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';
import {
  type ConnectorProvenance,
  connectorProvenanceService,
} from '../connector-provenance-service';
import { type CompiledConnector, compileCheckedManifest } from './compile-connector-manifest';
import { type ConnectorRegistry, connectorRegistrySchema } from './connector-registry';
import { blockingChecks, installConnector } from './install-connector';
import { verifyConnectorSignature, verifySignature } from './signatures';
import { trustedRegistries } from './trusted-keys';

/**
 * Counted in bytes, not characters: 5 × 1024 × 1024 = 5,242,880, and a text of just that size
 * still passes.
 */
const MAX_REGISTRY_BYTES = 5 * 1024 * 1024;

interface Installation {
  /** Of the review: nothing else is installed than what was reviewed. */
  readonly expectedDigest: string;
  /**
   * Can't be null, unlike the fingerprint of a single connector, since a registry has to be
   * signed.
   */
  readonly expectedRegistryFingerprint: string;
  /**
   * Left out, it counts as false: the connectors are installed, but the key of the registry isn't
   * recorded as trusted.
   */
  readonly trustRegistry?: boolean | undefined;
}

/** A connector of a registry, with the key that its own publisher signed it with, if any. */
interface ListedConnector extends CompiledConnector {
  /**
   * Null marks an unsigned connector, which a review still lists but an installation refuses.
   */
  readonly fingerprint: string | null;
}

/** Installs signed sets of connectors: each set is reviewed once, and installed as a whole. */
export const connectorRegistryService = {
  review(registryText: string): ConnectorRegistryReview {
    const { registry, digest, fingerprint, connectors } = readRegistry(registryText);
    const { id, name, publisher, generatedAt } = registry;
    // Fetched once and shared by the lines below, as a registry may hold up to 200 connectors.
    const installed = connectorProvenanceService.list();
    const lines = connectors.map((connector) => describeConnector(connector, installed));
    const sum = (numbers: readonly number[]) => numbers.reduce((all, one) => all + one, 0);
    const manifests = registry.connectors;
    // The set shows a host once even when several connectors use it, and sorting keeps the order
    // independent of theirs. Whatever isn't 'fail' counts as certifiable.
    return {
      digest,
      id,
      name,
      publisher: publisher.name,
      generatedAt,
      registryKeyFingerprint: fingerprint,
      signatureStatus: trustedRegistries.statusOf(keyNameOf(registry), fingerprint),
      connectorCount: lines.length,
      operationCount: sum(lines.map(({ operationCount }) => operationCount)),
      writeConnectorCount: connectors.filter(({ capabilities }) => capabilities.writesRemoteData)
        .length,
      networkHosts: [
        ...new Set(connectors.flatMap(({ capabilities }) => capabilities.networkHosts)),
      ].toSorted(),
      allConnectorsSigned: lines.every(({ signed }) => signed),
      allConnectorsCertifiable: lines.every(
        ({ certificationStatus }) => certificationStatus !== 'fail',
      ),
      revokedConnectorCount: manifests.filter(({ lifecycle }) => lifecycle?.status === 'revoked')
        .length,
      affectedAdvisoryCount: sum(manifests.map((one) => affectingAdvisories(one).length)),
      connectors: lines,
    };
  },

  install(
    registryText: string,
    { expectedDigest, expectedRegistryFingerprint, trustRegistry = false }: Installation,
  ): StoredApiIntegration[] {
    const { registry, digest, fingerprint, connectors } = readRegistry(registryText);
    // The digest may come in upper case, so it is lowered first. It covers the raw text: even one
    // added space counts as a change.
    if (expectedDigest.toLowerCase() !== digest) {
      throw new Error(
        'Connector registry changed after review. Review it again before installation.',
      );
    }
    if (expectedRegistryFingerprint !== fingerprint) {
      throw new Error(
        'Connector registry identity changed after review. Review it again before installation.',
      );
    }
    // One unsigned connector refuses the whole set, before anything is written.
    if (connectors.some((connector) => connector.fingerprint === null)) {
      throw new Error(
        'Registry installation requires every connector manifest to carry a valid publisher signature.',
      );
    }
    const blocked = registry.connectors.filter((manifest) => blockingChecks(manifest).length > 0);
    if (blocked.length > 0) {
      const named = blocked.map(({ id, version }) => `${id}@${version}`).join(', ');
      throw new Error(`Registry contains connector release(s) blocked by certification: ${named}.`);
    }
    // The key's trust and the connectors belong to one transaction: if the third connector fails,
    // the first two and the trust are undone with it.
    return withTransaction(() => {
      if (trustRegistry) trustedRegistries.trust(keyNameOf(registry), fingerprint);
      // Each connector is recorded with its own publisher's fingerprint, not that of the registry.
      // It has no text of its own here, so the parsed manifest is written out again; a later
      // update reads that text to learn what this version brought.
      return connectors.map((connector) =>
        installConnector(connector, {
          publisherKeyFingerprint: connector.fingerprint,
          sourceKind: 'registry',
          registryId: registry.id,
          manifestText: JSON.stringify(connector.manifest),
        }),
      );
    });
  },
};

/**
 * Review and installation must name a key alike, or trust given by one would not be found by the
 * other. The publisher is part of the name, so two publishers may both have a key id "main".
 */
const keyNameOf = ({ publisher, signature }: ConnectorRegistry) => ({
  publisher: publisher.name,
  keyId: signature.keyId,
});

/** Fails when the registry, or a signed connector in it, is not what was signed. */
function readRegistry(text: string): {
  readonly registry: ConnectorRegistry;
  readonly digest: string;
  readonly fingerprint: string;
  readonly connectors: readonly ListedConnector[];
} {
  // Comes before parsing, so that an oversized text is never parsed.
  if (Buffer.byteLength(text) > MAX_REGISTRY_BYTES) {
    throw new Error('Connector registry exceeds the 5 MB limit.');
  }
  // From here on the parsed registry counts, not the text: the signature is verified over what the
  // schema returns.
  const registry = connectorRegistrySchema.parse(parseRegistry(text));
  // The fields are worked out in this order, so the registry's own signature is verified before a
  // connector is compiled. A connector without a signature gets null, while a wrong one throws and
  // fails the whole registry.
  return {
    registry,
    digest: sha256(text),
    fingerprint: verifySignature(registry, 'registry', 'registry'),
    connectors: registry.connectors.map((manifest) => ({
      ...compileCheckedManifest(manifest),
      fingerprint: verifyConnectorSignature(manifest),
    })),
  };
}

/**
 * Returns unknown, so that nothing can use the value before the schema has checked it.
 */
function parseRegistry(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (cause) {
    throw new Error('Connector registry must be valid JSON.', { cause });
  }
}

/**
 * A fingerprint is enough to call the connector signed, because readRegistry has already thrown
 * for a signature that doesn't hold.
 */
function describeConnector(
  { manifest, capabilities, fingerprint }: ListedConnector,
  installed: readonly ConnectorProvenance[],
): RegistryConnector {
  const { id, version, name, publisher } = manifest;
  const { operationCount, usesManagedOAuth, declaresWebhookTrigger } = capabilities;
  return {
    id,
    version,
    name,
    publisher: publisher.name,
    operationCount,
    signed: fingerprint !== null,
    publisherKeyFingerprint: fingerprint,
    certificationStatus: overallStatus(connectorCompatibilityChecks(manifest)),
    usesManagedOAuth,
    declaresWebhookTrigger,
    installedMatches: connectorProvenanceService.installedMatches(id, installed),
  };
}
