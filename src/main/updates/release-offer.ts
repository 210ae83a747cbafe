/*
 * Turns the manifest of the newest release, whose shape is not taken for granted, into the state
 * shown to the user. `weighRelease` first rejects unusable manifests, then compares versions, and
 * only for a version that has to move on picks an installer and prepares the notes. Fields are
 * read as trimmed text, where anything but a string counts as empty, so that a fallback can follow
 * with `||`.
 */
import type { UpdateState } from '#shared/records/update-state';
import { isRecord, parseJson, recordOf } from '#shared/workflow/json-value';

import { presentUpdateNotes, readReleaseNotes } from './release-notes';
import { compareVersions } from './version-order';

/** What decides which installer fits. */
export interface Machine {
  readonly platform: 'windows' | 'macos' | 'ubuntu';
  /** As Node names the processor. */
  readonly arch: string;
  /** The running application came as an AppImage. */
  readonly appImage: boolean;
}

export interface ReleaseOffer {
  readonly state: Extract<UpdateState, { status: 'available' | 'blocked' }>;
  /** Where an updater inside the application finds this release. */
  readonly feedUrl: string | null;
}

interface Installer {
  readonly url: string;
  readonly name: string;
  readonly platform: string;
  readonly arch: string;
  readonly feedUrl: string;
}

/** The best kinds of installer first. Any other kind comes after them. */
const INSTALLERS = {
  windows: [/Setup-.*\.exe$/i],
  macos: [/\.dmg$/i, /\.zip$/i],
  ubuntu: [/\.deb$/i, /\.AppImage$/i, /\.rpm$/i],
  appImage: [/\.AppImage$/i, /\.deb$/i, /\.rpm$/i],
} as const;

/**
 * What the newest release means for a running version: an offer, that it must be replaced, or nothing.
 * Throws for a manifest that cannot be used.
 */
export function weighRelease(
  manifest: unknown,
  currentVersion: string,
  machine: Machine,
): ReleaseOffer | undefined {
  if (!isRecord(manifest)) {
    throw new Error('The update server returned an invalid update manifest.');
  }
  const text = (name: string): string => textOf(manifest[name]);
  const version = text('latestVersion');
  if (!version) throw new Error('The update manifest is missing the latest version.');
  // Asks only whether the manifest names a source at all. Which asset suits the machine is decided
  // further down.
  if (!text('downloadUrl') && !hasValue(manifest['assets']) && !text('updaterFeedUrl')) {
    throw new Error('The update manifest does not include an installer for this platform.');
  }

  const minimumSupportedVersion = text('minimumSupportedVersion') || '0.0.0';
  const isOutdated = compareVersions(currentVersion, version) < 0;
  // Enough by itself to block: 1.2 with a minimum of 1.3 has to be replaced, whatever the newest
  // version is.
  const isTooOld = compareVersions(currentVersion, minimumSupportedVersion) < 0;
  // Comes before `forceUpdate` is read, so a forced release does not block those who already run
  // it.
  if (!isOutdated && !isTooOld) return undefined;

  const installer = chooseInstaller(manifest['assets'], machine);
  // What the chosen asset says goes before the address for the whole manifest. Empty text becomes
  // null.
  const feedUrl = installer?.feedUrl || text('updaterFeedUrl') || null;
  const release = {
    version,
    currentVersion,
    notes: presentUpdateNotes(readReleaseNotes(manifest['releaseNotes'])),
    downloadUrl: installer?.url || text('downloadUrl') || null,
    releaseNotesUrl: text('releaseNotesUrl') || null,
  };
  // Strictly `true`; the text 'true' gives an ordinary offer. A release blocked by force alone
  // reports 0.0.0 as its minimum when the manifest names none.
  return isTooOld || manifest['forceUpdate'] === true
    ? { state: { status: 'blocked', ...release, minimumSupportedVersion }, feedUrl }
    : { state: { status: 'available', ...release, required: false }, feedUrl };
}

function chooseInstaller(assets: unknown, machine: Machine): Installer | undefined {
  const { platform, arch, appImage } = machine;
  const kinds = INSTALLERS[platform === 'ubuntu' && appImage ? 'appImage' : platform];
  // Lower is better. On Ubuntu a .deb gets 0, an .rpm 2 and an unknown kind 3, behind all known
  // ones.
  const rank = ({ name }: Installer) => {
    const position = kinds.findIndex((kind) => kind.test(name));
    return position < 0 ? kinds.length : position;
  };
  // The sort is stable: assets of the same kind keep the order of the manifest. An asset that
  // names no platform is left out here.
  const fitting = readInstallers(assets)
    .filter((installer) => installer.platform === platform)
    .toSorted((one, other) => rank(one) - rank(other));
  // An asset without a processor fits every machine. When all name a different one, the best kind
  // is still returned; undefined means that no asset is for this platform.
  return fitting.find((installer) => !installer.arch || installer.arch === arch) ?? fitting[0];
}

function readInstallers(assets: unknown): Installer[] {
  const list = typeof assets === 'string' ? parseJson(assets) : assets;
  // `recordOf` lets entries such as null be read like records without fields. They then have no
  // address and drop out, as does any asset without one.
  return (Array.isArray(list) ? list : []).map(recordOf).flatMap((asset) => {
    const url = textOf(asset['url']);
    if (!url) return [];
    return {
      url,
      name: textOf(asset['fileName']) || url,
      platform: textOf(asset['platform']),
      arch: textOf(asset['arch']),
      feedUrl: textOf(asset['feedUrl']),
    };
  });
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

const hasValue = (assets: unknown): boolean => Array.isArray(assets) || textOf(assets) !== '';
