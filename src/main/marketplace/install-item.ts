import { randomUUID, timingSafeEqual } from 'node:crypto';

import { messageOf } from '#shared/errors';
import {
  INSTALLATION_CANCELLED,
  type MarketplaceInstallResult,
  type MarketplaceItemType,
} from '#shared/records/marketplace';
import { parseJson } from '#shared/workflow/json-value';

import { desktop } from '../../desktop/desktop';
import { sha256 } from '../core/crypto';
import { dialogParent } from '../core/dialog-parent';
import { createLogger } from '../core/logger';
import { secretsRepo } from '../database/repos/secrets-repo';
import {
  findInstallation,
  type InstallationReceipt,
  readInstallationReceipts,
  saveInstallationReceipts,
} from '../records/installation-receipts';
import { compareVersions } from '../updates/version-order';
import { type Download, downloadAnswer } from './answers';
import { capabilitiesIn } from './capabilities';
import {
  findResource,
  type Installable,
  openPackage,
  resourceDigest,
  workflowOf,
} from './item-kinds';
import { accountHeaders, isSignedIn, itemAddress, post, readAnswer, requestJson } from './requests';

const log = createLogger('marketplace');

/**
 * Installs an item, or brings the installed one up to date. Nothing is stored before the package has
 * passed all checks and the user has agreed to what it can do.
 */
export async function installItem(
  itemId: string,
  desktopVersion: string,
): Promise<MarketplaceInstallResult> {
  const download = readAnswer(
    downloadAnswer,
    await requestJson(itemAddress(itemId, 'download'), { headers: accountHeaders() }),
  );
  const { type, version } = download;
  const value = checkedContent(itemId, download);
  // What is made for a later version may look wrong to this one.
  assertCompatible(download, desktopVersion);
  const previous = findInstallation({ itemId, type });
  const installable = openPackage(type, value, { itemId, earlierId: previous?.resourceId });

  const release = { type, ...(version && { version }) };
  if (previous && isInstalled(previous, download)) {
    // The same content may be a new release, which the marketplace may insist on.
    const { resourceId: id, resourceSha256 } = previous;
    remember(download, id, { previous, resourceSha256 });
    return { ...release, id, alreadyInstalled: true };
  }

  await confirm(type, value, replacedNames(download, installable, previous));
  const installationKey = previous?.installationKey ?? randomUUID();
  const report = reporter(download, installationKey, previous ? 'UPDATE' : 'INSTALL');
  await report('STARTED');
  let id: string;
  try {
    id = installable.install();
    if (!id) throw new Error('Marketplace installation did not create a local resource.');
  } catch (error) {
    await report('FAILED', failureCode(error));
    throw error;
  }
  const { secretsConfigured, requiredSecrets } = remember(download, id, {
    previous,
    installationKey,
    resourceSha256: resourceDigest({ type, resourceId: id }),
  });
  await report('SUCCEEDED');
  return {
    ...release,
    id,
    ...(previous && { updated: true }),
    ...(!secretsConfigured && { secretsConfigured, requiredSecrets }),
  };
}

/** The package, if it is the one that the marketplace vouches for. */
function checkedContent(itemId: string, download: Download): unknown {
  if (download.itemId !== itemId) {
    throw new Error('Marketplace returned a package for a different item.');
  }
  const { productContentJson, contentSha256 } = download;
  const [actual, expected] = [sha256(productContentJson), contentSha256].map((digest) =>
    Buffer.from(digest, 'hex'),
  ) as [Buffer, Buffer];
  if (!timingSafeEqual(actual, expected)) {
    throw new Error('Marketplace package integrity verification failed.');
  }
  const value = parseJson(productContentJson);
  if (value === undefined) throw new Error('Marketplace item contains invalid JSON.');
  return value;
}

function assertCompatible({ minimumDesktopVersion }: Download, current: string): void {
  // What comes before a release can do the same as the release.
  const released = (version: string) => version.replace(/-.*$/s, '');
  if (
    minimumDesktopVersion &&
    compareVersions(released(current), released(minimumDesktopVersion)) < 0
  ) {
    throw new Error(
      `This release requires Orvane Desktop ${minimumDesktopVersion} or newer. You have ${current}.`,
    );
  }
}

const isInstalled = (previous: InstallationReceipt, { contentSha256 }: Download): boolean =>
  previous.contentSha256 === contentSha256 && findResource(previous) !== undefined;

/** The names of what the package takes the place of, where somebody may have changed it. */
function replacedNames(
  { type }: Download,
  { id: resourceId, parts = [] }: Installable,
  previous: InstallationReceipt | undefined,
): readonly string[] {
  if (resourceId === undefined) return [];
  const resource = { type, resourceId };
  const replaced = findResource(resource);
  // What was installed with it is still here, and nothing tells whether it was changed.
  if (!replaced) return parts;
  // An update of a connector keeps what its user has changed.
  const isAsInstalled =
    previous?.resourceId === resourceId &&
    (type === 'CONNECTOR' || previous.resourceSha256 === resourceDigest(resource));
  return isAsInstalled ? [] : [replaced.name];
}

/** Asks before a package that can do much, or that replaces what the user has made. */
async function confirm(
  type: MarketplaceItemType,
  value: unknown,
  replaced: readonly string[],
): Promise<void> {
  const isDashboard = type === 'DASHBOARD';
  const capabilities = capabilitiesIn(value);
  if (capabilities.length === 0 && replaced.length === 0) return;
  const risks = capabilities.length > 0 && [
    `If you ${isDashboard ? 'open' : 'run'} it, it can:`,
    ...capabilities.map((capability) => `• ${capability}`),
    '',
    `Install only if you trust the publisher${isDashboard ? '' : ' and understand the workflow'}.`,
  ];
  const losses = replaced.map(
    (name) =>
      `"${name}" is already here and is replaced, with all changes that were made to it. Duplicate it first to keep them.`,
  );
  const { button } = await desktop().dialogs.message(
    {
      kind: 'warning',
      title: risks ? 'Review Marketplace capabilities' : 'Replace your changes?',
      message: risks
        ? `This Marketplace item contains powerful ${isDashboard ? '' : 'workflow '}capabilities.`
        : 'This Marketplace item replaces something that was changed here.',
      detail: [...losses, ...(losses[0] && risks ? [''] : []), ...(risks || [])].join('\n'),
      buttons: ['Install', 'Cancel'],
      defaultButton: 1,
      cancelButton: 1,
    },
    dialogParent(),
  );
  if (button !== 0) {
    const cancelled = new Error('Marketplace installation cancelled.');
    throw Object.assign(cancelled, { code: INSTALLATION_CANCELLED });
  }
}

interface Installed {
  readonly previous: InstallationReceipt | undefined;
  readonly installationKey?: string;
  readonly resourceSha256: string | undefined;
}

/** Notes what is installed now. What was installed stays installed when that fails. */
function remember(
  { itemId, type, releaseId, version = '1.0.0', ...download }: Download,
  resourceId: string,
  { previous, installationKey = randomUUID(), resourceSha256 }: Installed,
): InstallationReceipt {
  const { contentSha256, requiredSecrets, allowFork } = download;
  const time = new Date().toISOString();
  const receipt: InstallationReceipt = {
    itemId,
    type,
    contentSha256,
    resourceId,
    installationKey: previous?.installationKey ?? installationKey,
    releaseId: releaseId ?? null,
    version,
    installedAt: time,
    requiredSecrets,
    secretsConfigured: hasSecrets(workflowOf({ type, resourceId }), requiredSecrets),
    allowFork,
    updateBlocked: false,
    latestKnownVersion: version,
    latestCheckedAt: time,
    resourceSha256,
  };
  try {
    const others = readInstallationReceipts().filter((other) => other.itemId !== itemId);
    saveInstallationReceipts([receipt, ...others]);
  } catch (error) {
    log.warn('What was installed could not be noted', { itemId, error });
  }
  return receipt;
}

function hasSecrets(workflowId: string | undefined, required: readonly string[]): boolean {
  if (!workflowId || required.length === 0) return true;
  const secrets = secretsRepo.getForWorkflow(workflowId);
  return required.every((name) => secrets[name]?.trim());
}

/** Tells the marketplace how an installation goes, if it knows who installs which release. */
function reporter(
  { itemId, releaseId }: Download,
  installationKey: string,
  operation: 'INSTALL' | 'UPDATE',
) {
  return async (status: 'STARTED' | 'FAILED' | 'SUCCEEDED', code?: string): Promise<void> => {
    if (!releaseId || !isSignedIn()) return;
    const event = {
      eventKey: randomUUID(),
      installationKey,
      releaseId,
      operation,
      status,
      ...(code && { failureCode: code }),
    };
    await post(itemAddress(itemId, 'installation-events'), event).catch(() => {});
  };
}

/** The first row with a word of the message says what went wrong. */
const FAILURE_CODES = [
  [/cancel/i, 'USER_CANCELLED'],
  [/signature|integrity/i, 'PACKAGE_INTEGRITY'],
  [/version|compatible/i, 'INCOMPATIBLE_VERSION'],
  [/permission|policy/i, 'PERMISSION_DENIED'],
  [/network|unavailable/i, 'NETWORK_ERROR'],
] as const;

const failureCode = (error: unknown): string =>
  FAILURE_CODES.find(([words]) => words.test(messageOf(error)))?.[1] ?? 'INSTALLATION_ERROR';
