import { Service, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { UpdateState } from '#shared/records/update-state';

import { failureText } from './failure-text';
import { IpcClient } from './ipc-client';
import { LatestRequest } from './latest-request';
import { ToastService } from './toast';
import { describeUpdateState } from './update-description';

/** A version without which the user may not go on, and what is new in it. */
interface Requirement {
  readonly version: string;
  readonly notes: readonly string[];
}

const noRequirement: Requirement = { version: '', notes: [] };

/**
 * The application's own update, as this window shows it: a screen that asks for a required version,
 * a banner for a new one, a dialog when one is ready to install. No operation fails: what goes wrong
 * becomes the state.
 */
@Service()
export class UpdateStore {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly requests = new LatestRequest();
  /** Counts what the main process told by itself: that is newer than an answer on its way. */
  private events = 0;
  private readonly pending: {
    check?: Promise<UpdateState>;
    download?: Promise<void>;
    install?: Promise<void>;
  } = {};
  private readonly now = {
    state: signal<UpdateState>({ status: 'idle' }),
    checking: signal(false),
    operationError: signal(''),
    required: signal(noRequirement),
    dismissedBannerKey: signal(''),
    dismissedReadyKey: signal(''),
  };

  readonly state = this.now.state.asReadonly();
  readonly checking = this.now.checking.asReadonly();
  /** Why the last download or installation failed. */
  readonly operationError = this.now.operationError.asReadonly();
  /** Empty when the user may go on with the running version. */
  readonly requiredVersion = computed(() => this.now.required().version);
  readonly requiredNotes = computed(() => this.now.required().notes);

  readonly requiredVisible = computed(() => this.requiredVersion() !== '');
  readonly bannerVisible = computed(
    () =>
      !this.requiredVisible() &&
      ['available', 'downloading', 'manual'].includes(this.state().status) &&
      this.now.dismissedBannerKey() !== promptKey(this.state()),
  );
  readonly readyDialogVisible = computed(
    () =>
      !this.requiredVisible() &&
      this.state().status === 'ready' &&
      this.now.dismissedReadyKey() !== promptKey(this.state()),
  );

  constructor() {
    this.ipc.on(IPC_EVENTS.updateChanged, (state) => {
      this.events++;
      this.applyState(state);
    });
    void this.check();
  }

  /** Asks for new versions now, and answers how the update stands then. */
  check(): Promise<UpdateState> {
    this.pending.check ??= this.runCheck().finally(() => delete this.pending.check);
    return this.pending.check;
  }

  /** Answers how the update stands, without a new check. */
  async current(): Promise<UpdateState> {
    if (this.pending.check) return this.pending.check;
    const isFresh = this.beginRequest();
    try {
      const state = await this.ipc.invoke(IPC.update.state);
      if (isFresh()) this.applyState(state);
    } catch {
      // What is known stays.
    }
    return this.state();
  }

  download(): Promise<void> {
    this.pending.download ??= this.runDownload().finally(() => delete this.pending.download);
    return this.pending.download;
  }

  install(): Promise<void> {
    this.pending.install ??= this.runInstall().finally(() => delete this.pending.install);
    return this.pending.install;
  }

  /** Closes the banner until the update moves on. */
  dismissBanner(): void {
    this.now.dismissedBannerKey.update((key) => promptKey(this.state()) || key);
  }

  dismissReadyDialog(): void {
    this.now.dismissedReadyKey.update((key) => promptKey(this.state()) || key);
  }

  applyState(state: UpdateState = { status: 'idle' }): void {
    this.now.required.update((required) => requirementOf(state) ?? required);
    if (state.status !== 'error') this.now.operationError.set('');
    // A version that became ready just now asks again, even if it was put off before.
    if (state.status === 'ready' && this.state().status !== 'ready') {
      this.now.dismissedReadyKey.set('');
    }
    this.now.state.set(state);
  }

  private async runCheck(): Promise<UpdateState> {
    const isFresh = this.beginRequest();
    this.now.checking.set(true);
    this.now.operationError.set('');
    try {
      const state = await this.ipc.invoke(IPC.update.check);
      if (isFresh()) this.applyState(state);
      return this.state();
    } catch (error) {
      const message = updateFailure(error, 'Could not check for updates.');
      const state: UpdateState = { status: 'error', message };
      this.applyState(state);
      return state;
    } finally {
      this.now.checking.set(false);
    }
  }

  private async runDownload(): Promise<void> {
    let { status } = this.state();
    if (status === 'error' && this.requiredVisible()) ({ status } = await this.check());
    if (!['available', 'blocked', 'manual'].includes(status)) return;
    await this.operate(IPC.update.download, 'Could not start the update download.');
  }

  private async runInstall(): Promise<void> {
    if (this.state().status !== 'ready') return;
    await this.operate(IPC.update.install, 'Could not install the desktop update.');
  }

  private async operate(
    channel: typeof IPC.update.download | typeof IPC.update.install,
    fallback: string,
  ): Promise<void> {
    this.now.operationError.set('');
    try {
      const state = await this.ipc.invoke(channel);
      if (state) this.applyState(state);
    } catch (error) {
      const message = updateFailure(error, fallback);
      this.now.operationError.set(message);
      this.applyState({ status: 'error', message });
    }
    // The notice with the button has gone. The screen for a required version tells it itself.
    const state = this.state();
    if (state.status === 'error' && !this.requiredVisible()) {
      this.toasts.error(describeUpdateState(state).title, state.message);
    }
  }

  private beginRequest(): () => boolean {
    const isLatest = this.requests.begin();
    const { events } = this;
    return () => isLatest() && events === this.events;
  }
}

/** Names what a prompt was about, so that closing it holds for this version and state only. */
function promptKey(state: UpdateState): string {
  return 'version' in state ? `${state.status}:${state.version}` : '';
}

/** What a state says about versions that the user must have; nothing when it leaves that open. */
function requirementOf(state: UpdateState): Requirement | undefined {
  if (state.status === 'blocked') {
    return { version: state.minimumSupportedVersion || state.version, notes: state.notes };
  }
  if (state.status === 'available' && state.required) return state;
  return state.status === 'available' || state.status === 'idle' ? noRequirement : undefined;
}

function updateFailure(error: unknown, fallback: string): string {
  const text = failureText(error, fallback);
  // The updater's own stumble over a failure without a code; it tells the user nothing.
  return /cannot read properties of undefined \(reading 'code'\)/i.test(text) ? fallback : text;
}
