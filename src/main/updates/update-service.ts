import { isDeepStrictEqual } from 'node:util';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { EventEnvelope } from '#shared/events';
import type { UpdateState } from '#shared/records/update-state';

import type { DesktopWindow } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { answerDirectly } from '../window/direct-command';
import { declareQuitWithoutPrompt } from '../window/quit';
import { askForRelease, RejectedCheck } from './ask-for-release';
import type { InAppUpdater } from './in-app-updater';
import { isTrustedHttpsHost, openTrustedExternalUrl } from './installer-address';
import { type Machine, type ReleaseOffer, weighRelease } from './release-offer';
import { classifyUpdaterFailure, describeUpdateFailure } from './update-failure';

const logger = createLogger('updates');

const MINUTE_MS = 60_000;
const FIRST_CHECK_AFTER_MS = 30_000;
/** Until the user has read that the application closes. */
const INSTALL_AFTER_MS = 700;

const PLATFORMS: Partial<Record<NodeJS.Platform, Machine['platform']>> = {
  win32: 'windows',
  darwin: 'macos',
};

interface Setup {
  readonly mainWindow: () => DesktopWindow | undefined;
  readonly currentVersion: string;
  readonly updater?: InAppUpdater;
}

/**
 * Checks for new versions, and brings them to the user. It holds one state, which the main window
 * hears of and each command answers. No operation fails: what goes wrong becomes the state.
 */
export class UpdateService {
  readonly #setup: Setup;
  readonly #machine: Machine = {
    platform: PLATFORMS[process.platform] ?? 'ubuntu',
    arch: process.arch,
    appImage: Boolean(process.env['APPIMAGE']),
  };
  #state: UpdateState = { status: 'idle' };
  /** The last release that was newer than this version. */
  #offer: ReleaseOffer | undefined;
  #check: Promise<void> | undefined;
  /** Nobody waits for the check that runs. */
  #isSilent = true;
  /** Counts what the user did with an offer: the answer to an earlier check is older than that. */
  #operations = 0;
  #installsAfterDownload = false;
  #timers: NodeJS.Timeout[] = [];

  constructor(setup: Setup) {
    this.#setup = setup;
    const commands = {
      [IPC.update.state]: async () => {},
      [IPC.update.check]: () => this.checkForUpdates(),
      [IPC.update.download]: () => this.#download(),
      [IPC.update.install]: async () => this.#install(),
    };
    for (const channel of Object.values(IPC.update)) {
      answerDirectly(channel, {
        failureCode: 'UPDATE_ERROR',
        run: async () => {
          await commands[channel]();
          return this.#state;
        },
      });
    }
    this.#followUpdater();
  }

  /** Looks for a new version every few minutes. What goes wrong then is not shown. */
  startAutoChecks(firstDelayMs = FIRST_CHECK_AFTER_MS): void {
    if (this.#timers.length > 0) return;
    const wanted = Number(process.env['ORVANE_UPDATE_CHECK_INTERVAL_MS']) || 10 * MINUTE_MS;
    const check = () => void this.checkForUpdates({ silentWhenCurrent: true });
    this.#timers = [
      setTimeout(check, Math.max(0, firstDelayMs)).unref(),
      setInterval(check, Math.max(MINUTE_MS, wanted)).unref(),
    ];
  }

  stopAutoChecks(): void {
    this.#timers.forEach(clearTimeout);
    this.#timers = [];
  }

  /**
   * Asks for the newest release. Callers share one request; it is silent as long as all of them want
   * that. An update that is already on its way goes on undisturbed.
   */
  async checkForUpdates({ silentWhenCurrent = false } = {}): Promise<void> {
    if (['downloading', 'installing', 'ready'].includes(this.#state.status)) return;
    this.#isSilent = silentWhenCurrent && (this.#isSilent || !this.#check);
    // An offer stays where the user can take it.
    if (!this.#isSilent && ['idle', 'error'].includes(this.#state.status)) {
      this.#show({ status: 'checking' });
    }
    this.#check ??= this.#look().finally(() => (this.#check = undefined));
    await this.#check;
  }

  async #look(): Promise<void> {
    const operations = this.#operations;
    const { currentVersion } = this.#setup;
    let state: UpdateState = { status: 'idle' };
    let isRejected = false;
    try {
      const manifest = await askForRelease(currentVersion, this.#machine.platform);
      const offer =
        manifest === undefined ? undefined : weighRelease(manifest, currentVersion, this.#machine);
      if (offer) ({ state } = this.#offer = offer);
    } catch (error) {
      logger[this.#isSilent ? 'debug' : 'warn']('Could not check for updates', { error });
      state = describeUpdateFailure(error);
      isRejected = error instanceof RejectedCheck;
    }
    if (operations !== this.#operations) return;
    if (this.#isSilent && !isRejected && isNoNews(state, this.#state)) return;
    if (!isAlreadyInBrowser(state, this.#state)) this.#show(state);
  }

  async #download(): Promise<void> {
    const { status } = this.#state;
    if (status !== 'available' && status !== 'blocked' && status !== 'manual') return;
    const { version, currentVersion } = this.#state;
    const { updater } = this.#setup;
    const feedUrl = this.#offer?.feedUrl;
    const installer = this.#offer?.state.downloadUrl;
    this.#operations++;
    try {
      if (updater && feedUrl && isTrustedHttpsHost(feedUrl)) {
        this.#installsAfterDownload = true;
        this.#show({ status: 'downloading', version, currentVersion, progress: 0 });
        await updater.download(feedUrl);
      } else if (installer) {
        await openTrustedExternalUrl(installer);
        this.#show({ status: 'manual', version, currentVersion });
      } else {
        this.#show({ status: 'error', message: 'No installer is available for this platform.' });
      }
    } catch (error) {
      this.#installsAfterDownload = false;
      logger.warn('Could not download the update', { error, installer, feedUrl });
      this.#show(describeUpdateFailure(error));
    }
  }

  #install(): void {
    const { status } = this.#state;
    if (status === 'downloading' || status === 'installing') return;
    this.#operations++;
    if (status === 'ready') {
      declareQuitWithoutPrompt('update-install');
      this.#setup.updater?.install();
      return;
    }
    this.#show({
      status: 'error',
      message:
        'This build cannot install updates by itself. Use "Check now" to fetch the installer, then run it — your workspace and settings are kept.',
    });
  }

  #followUpdater(): void {
    const { updater, currentVersion } = this.#setup;
    updater?.onFailed((error) => {
      this.#installsAfterDownload = false;
      logger.error('The updater failed', { error });
      this.#show(classifyUpdaterFailure(error));
    });
    updater?.onProgress((progress) => {
      if (!this.#offer) return;
      const { version } = this.#offer.state;
      this.#show({ status: 'downloading', version, currentVersion, progress });
    });
    updater?.onDownloaded(() => {
      if (!this.#offer) return;
      const { version, notes } = this.#offer.state;
      if (!this.#installsAfterDownload) {
        this.#show({ status: 'ready', version, notes });
        return;
      }
      this.#show({ status: 'installing', version, currentVersion, notes });
      setTimeout(() => {
        declareQuitWithoutPrompt('update-install');
        updater.install({ silent: true, relaunch: true });
      }, INSTALL_AFTER_MS);
    });
  }

  #show(state: UpdateState): void {
    if (isDeepStrictEqual(state, this.#state)) return;
    this.#state = state;
    const channel = IPC_EVENTS.updateChanged;
    const timestamp = new Date().toISOString();
    const event: EventEnvelope<typeof channel> = { channel, payload: state, timestamp };
    try {
      this.#setup.mainWindow()?.send(channel, event);
    } catch {
      // The window is closing. The next one asks by itself.
    }
  }
}

/** What a check that nobody asked for keeps to itself: a failure, or that an offer has gone. */
const isNoNews = (found: UpdateState, shown: UpdateState): boolean =>
  found.status === 'error' || (found.status === 'idle' && shown.status !== 'error');

/** Offering again what the user has just fetched would be a nuisance. */
const isAlreadyInBrowser = (found: UpdateState, shown: UpdateState): boolean =>
  found.status === 'available' && shown.status === 'manual' && found.version === shown.version;
