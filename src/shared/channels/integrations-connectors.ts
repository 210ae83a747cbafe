import { MINUTE, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { ConnectionProbeResult } from '#shared/records/api-document';
import type {
  ConnectorCertificationReport,
  ConnectorProvenanceStatus,
  ConnectorRegistryReview,
  ConnectorReview,
  PublishableConnector,
  PublisherKeyStatus,
  SignedConnectorPackage,
} from '#shared/records/connector-package';
import type { ApiIntegration } from '#shared/records/integration';

export const events = eventGroup({});

/** Connector manifests: drafts, tests, review, installation, certification and signing. */
export const commands = commandGroup('integrations', {
  testConnectorConnection: { channel: 'integrations:test-connector-connection' },
  draftConnectorFromOpenApi: {
    channel: 'integrations:draft-connector-from-openapi',
    callsPerMinute: 20,
  },
  draftConnectorFromGraphQl: {
    channel: 'integrations:draft-connector-from-graphql',
    callsPerMinute: 20,
  },
  reviewConnector: { channel: 'integrations:review-connector' },
  installConnector: { channel: 'integrations:install-connector' },
  reviewConnectorRegistry: { channel: 'integrations:review-connector-registry' },
  installConnectorRegistry: { channel: 'integrations:install-connector-registry' },
  certifyConnector: { channel: 'integrations:certify-connector' },
  connectorKeyStatus: { channel: 'integrations:connector-key-status' },
  signConnector: { channel: 'integrations:sign-connector' },
  exportConnector: { channel: 'integrations:export-connector', timeLimit: 30 * MINUTE },
  connectorProvenanceList: { channel: 'integrations:connector-provenance-list' },
  connectorPublishable: { channel: 'integrations:connector-publishable' },
});

const MAX_MANIFEST_LENGTH = 512 * 1024;
const MAX_DOCUMENT_LENGTH = 5 * 1024 * 1024;

const manifestText = () => z.string().min(1).max(MAX_MANIFEST_LENGTH);
const registryText = () => z.string().min(1).max(MAX_DOCUMENT_LENGTH);
/** A digest, or the fingerprint of a key. */
const sha256 = () =>
  z.string().regex(/^[\da-f]{64}$/i, 'This has to be a SHA-256 of 64 hexadecimal digits.');
const keyId = () =>
  z
    .string()
    .max(120)
    .regex(
      /^[\w.-]+$/,
      'Key id may contain only letters, numbers, dots, underscores, and hyphens.',
    );

/** What its author certifies and signs, with the version before it, if any. */
const candidateSchema = () =>
  z.object({
    manifestText: manifestText(),
    baselineText: z.string().max(MAX_MANIFEST_LENGTH).nullish(),
  });

export const contracts = () => ({
  /** Makes one request to the API that a manifest describes. */
  testConnectorConnection: takes(() =>
    z.object({
      manifestText: manifestText(),
      credential: z.string().max(4000).optional(),
      allowInsecureTls: z.boolean().optional(),
    }),
  ).answers<ConnectionProbeResult>(),
  /** Makes a manifest of the description of an API: its text, or else where it is. */
  draftConnectorFromOpenApi: takes(() =>
    z.object({
      specText: z.string().max(MAX_DOCUMENT_LENGTH).optional(),
      sourceUri: z.string().min(1).max(2000).optional(),
    }),
  ).answers<{ readonly manifestText: string }>(),
  /** Makes a manifest of what a GraphQL server says about itself. */
  draftConnectorFromGraphQl: takes(() =>
    z.object({
      url: z.string().min(1).max(2000),
      headers: z.record(z.string().max(128), z.string().max(8192)).optional(),
    }),
  ).answers<{ readonly manifestText: string }>(),

  reviewConnector: takes(() =>
    z.object({ manifestText: manifestText() }),
  ).answers<ConnectorReview>(),
  /** Installs what was reviewed, with the digest and the key of the review. */
  installConnector: takes(() =>
    z.object({
      manifestText: manifestText(),
      expectedDigest: sha256(),
      expectedPublisherFingerprint: sha256().nullish(),
      trustPublisher: z.boolean().optional(),
    }),
  ).answers<ApiIntegration>(),
  /** A registry is a signed set of connectors. */
  reviewConnectorRegistry: takes(() =>
    z.object({ registryText: registryText() }),
  ).answers<ConnectorRegistryReview>(),
  /** Installs all connectors of a registry, with the digest and the key of its review. */
  installConnectorRegistry: takes(() =>
    z.object({
      registryText: registryText(),
      expectedDigest: sha256(),
      expectedRegistryFingerprint: sha256(),
      trustRegistry: z.boolean().optional(),
    }),
  ).answers<readonly ApiIntegration[]>(),

  certifyConnector: takes(candidateSchema).answers<ConnectorCertificationReport>(),
  connectorKeyStatus: takes(() =>
    z.object({ publisher: z.string().trim().min(1).max(120), keyId: keyId() }),
  ).answers<PublisherKeyStatus>(),
  signConnector: takes(() =>
    candidateSchema().extend({ keyId: keyId() }),
  ).answers<SignedConnectorPackage>(),
  /** Asks the user for a file. Null when they name none. */
  exportConnector: takes(() =>
    z.object({ manifestText: manifestText(), expectedDigest: sha256() }),
  ).answers<{ readonly path: string } | null>(),

  connectorProvenanceList: answers<readonly ConnectorProvenanceStatus[]>(),
  /** What of an imported API can be published: the manifest that it was installed from. */
  connectorPublishable: takes(() =>
    z.object({ integrationId: z.string().min(1).max(200) }),
  ).answers<PublishableConnector>(),
});
