/*
 * Turns the review of a connector file into sentences for the install dialog. A file is first told
 * apart by its shape, then one of two describe functions maps its review to the same
 * PackageReview, so the dialog needs no second layout. Digest, fingerprint and trust pass through
 * unchanged, because the installation and its consent depend on them.
 */
import type {
  ConnectorRegistryReview,
  ConnectorReview,
  KeyTrust,
} from '#shared/records/connector-package';
import { counted } from '#shared/text/counted';
import { isRecord, parseJson } from '#shared/workflow/json-value';

/** What a file would install, in words, whether it holds one connector or a registry of several. */
export interface PackageReview {
  readonly isRegistry: boolean;
  readonly digest: string;
  /**
   * Null stands for no key; the installation sends this on as the fingerprint it expects.
   */
  readonly fingerprint: string | null;
  readonly name: string;
  readonly publisher: string;
  readonly description: string;
  readonly trust: KeyTrust | 'unsigned';
  /** What it may do once it is installed. */
  readonly abilities: readonly string[];
  /** What the user should know first. */
  readonly warnings: readonly string[];
  /** Why it cannot be installed, or an empty text. */
  readonly obstacle: string;
  /**
   * One entry for a single connector, one per listed connector for a registry.
   */
  readonly connectors: readonly { readonly name: string; readonly change: string }[];
}

/** A registry lists its connectors; a single one has none. */
export function isRegistryText(text: string): boolean {
  // The text '{}' has no connectors array and is therefore reviewed as a single connector.
  const file = parseJson(text);
  return isRecord(file) && Array.isArray(file['connectors']);
}

/**
 * The conditional spreads add a sentence only where it applies, so abilities holds three to five
 * entries and warnings none to two. An advisory count alone only warns; the status 'fail' is what
 * blocks the installation.
 */
export function describeConnector(review: ConnectorReview): PackageReview {
  const { digest, name, publisher, version, certificationStatus, lifecycleStatus } = review;
  const { affectedAdvisoryCount: advisories } = review;
  return {
    isRegistry: false,
    digest,
    fingerprint: review.publisherKeyFingerprint,
    name,
    publisher,
    description: review.description,
    trust: review.signatureStatus,
    abilities: [
      `Calls ${listed(review.networkHosts)}`,
      `Offers ${counted(review.operationCount, 'action')}`,
      review.writesRemoteData ? 'Can change data there' : 'Only reads',
      ...(review.usesManagedOAuth ? ['Signs you in through your browser'] : []),
      ...(review.declaresWebhookTrigger
        ? ['Can start workflows when something happens there']
        : []),
    ],
    warnings: [
      ...(advisories > 0
        ? [`${counted(advisories, 'security advisory')} about this version.`]
        : []),
      ...(lifecycleStatus === 'deprecated' ? ['Its publisher no longer supports it.'] : []),
    ],
    obstacle:
      certificationStatus === 'fail'
        ? 'Its publisher withdrew this version, or it has an unresolved security advisory.'
        : '',
    connectors: [{ name, change: changeOf(version, review.installedMatches) }],
  };
}

/**
 * Sums up the registry as a whole: with no writing connector it says 'Only reads', otherwise it
 * tells how many can change data.
 */
export function describeRegistry(review: ConnectorRegistryReview): PackageReview {
  const { writeConnectorCount: writing, affectedAdvisoryCount: advisories } = review;
  return {
    isRegistry: true,
    digest: review.digest,
    fingerprint: review.registryKeyFingerprint,
    name: review.name,
    publisher: review.publisher,
    description: '',
    trust: review.signatureStatus,
    abilities: [
      `Installs ${counted(review.connectorCount, 'connector')} with ${counted(review.operationCount, 'action')}`,
      `Calls ${listed(review.networkHosts)}`,
      writing > 0 ? `${counted(writing, 'connector')} can change data there` : 'Only reads',
    ],
    warnings:
      advisories > 0 ? [`${counted(advisories, 'security advisory')} about these versions.`] : [],
    obstacle: obstacleOf(review),
    connectors: review.connectors.map(({ name, version, installedMatches }) => ({
      name,
      change: changeOf(version, installedMatches),
    })),
  };
}

/**
 * Gives one reason at a time: a missing signature hides a withdrawn connector until it is
 * resolved.
 */
function obstacleOf(review: ConnectorRegistryReview): string {
  if (!review.allConnectorsSigned) return 'Not every connector in it is signed by its publisher.';
  return review.allConnectorsCertifiable
    ? ''
    : 'A connector in it was withdrawn, or has an unresolved security advisory.';
}

function changeOf(version: string, installed: ConnectorReview['installedMatches']): string {
  // Matches without an integration name do not count as installed. With 1.4 installed, a file with
  // 2.0 reads 'Version 1.4 becomes 2.0'; the versions are compared only for equality, so a step
  // back to 1.0 is worded the same way.
  const there = installed.find(({ integrationName }) => integrationName !== null);
  if (!there) return `Version ${version}`;
  return there.installedVersion === version
    ? `Version ${version}, installed already`
    : `Version ${there.installedVersion} becomes ${version}`;
}

const MOST_HOSTS = 5;

function listed(hosts: readonly string[]): string {
  // Seven hosts give the first five and ' and 2 more'; with exactly five, more is 0 and nothing is
  // added.
  const more = hosts.length - MOST_HOSTS;
  return hosts.slice(0, MOST_HOSTS).join(', ') + (more > 0 ? ` and ${more} more` : '');
}
