import { Service, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { AccountStatus } from '#shared/channels/session';
import type { OrganizationContext } from '#shared/records/organization';

import { ConfirmService } from '../kit/confirm/confirm';
import { failureText } from './failure-text';
import { IpcClient } from './ipc-client';
import { LoadedValue } from './loaded-value';
import { ToastService } from './toast';

const GUEST: AccountStatus = {
  signedIn: false,
  email: null,
  displayName: null,
  avatarUrl: null,
  problem: null,
};

/** Who is signed in to the cloud account. It reads that once, and follows every change. */
@Service()
export class AccountSessionService {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirm = inject(ConfirmService);
  private readonly status = new LoadedValue(GUEST);
  private readonly membership = new LoadedValue<OrganizationContext | null>(null);
  private readonly read = signal(false);
  /** Orvane is about to start again with the data of somebody else: what opens now, goes with it. */
  isRestarting = false;
  private readonly underWay = signal<'sign-in' | 'sign-out' | undefined>(undefined);

  readonly isAuthenticated = computed(() => this.status.value().signedIn);
  /** True until it is known who is signed in. */
  readonly resolving = computed(() => !this.read());
  readonly email = computed(() => this.status.value().email);
  readonly displayName = computed(() => this.status.value().displayName);
  /** Why the user has to sign in again. */
  readonly expired = computed(() => (this.isAuthenticated() ? this.status.value().problem : null));
  /** A data URL. */
  readonly avatarUrl = computed(() => this.status.value().avatarUrl);
  /** They stand where a picture is missing. */
  readonly initials = computed(() => initialsOf(this.displayName() ?? 'Local User'));
  /** Null while nobody is signed in. */
  readonly organization = computed(() => (this.isAuthenticated() ? this.membership.value() : null));
  readonly signingIn = computed(() => this.underWay() === 'sign-in');
  readonly signingOut = computed(() => this.underWay() === 'sign-out');

  private readonly loading = this.load();

  constructor() {
    this.ipc.on(IPC_EVENTS.sessionChanged, (status) => this.status.change(() => status));
    this.ipc.on(IPC_EVENTS.organizationChanged, (context) => this.membership.change(() => context));
    this.ipc.on(IPC_EVENTS.profileSwitching, () => (this.isRestarting = true));
  }

  /**
   * Has the user sign in in the browser. Resolves true once that is done; then Orvane restarts with
   * the data of the account. Never fails: what went wrong is told here.
   */
  async signIn(): Promise<boolean> {
    if (this.underWay()) return false;
    this.underWay.set('sign-in');
    try {
      const { outcome } = await this.ipc.invoke(IPC.session.signIn);
      if (outcome === 'expired') {
        this.toasts.warning('Sign-In Expired', 'You were not signed in. Start again when ready.');
      } else if (outcome === 'busy') {
        this.toasts.info('Sign-In Under Way', 'Another window waits for your browser already.');
      }
      if (outcome !== 'ready') return false;
      if (await this.mayRestart('account')) {
        const status = await this.ipc.invoke(IPC.session.enter);
        this.status.change(() => status);
        return true;
      }
      await this.ipc.invoke(IPC.session.cancelSignIn);
      return false;
    } catch (error) {
      if (this.isRestarting) return true;
      this.toasts.error('Not Signed In', failureText(error, 'Could not sign in.'));
      return false;
    } finally {
      this.underWay.set(undefined);
    }
  }

  /** Shows the sign-in page in the browser again. */
  async reopenVerification(): Promise<void> {
    await this.toasts.orTell('Browser Not Opened', () =>
      this.ipc.invoke(IPC.session.reopenVerification),
    );
  }

  /** Gives up the sign-in under way: `signIn` resolves false. */
  async cancelSignIn(): Promise<void> {
    await this.ipc.invoke(IPC.session.cancelSignIn).catch(() => undefined);
  }

  /** Asks first, as Orvane then restarts with the data of the guest. */
  async signOut(): Promise<void> {
    if (this.underWay()) return;
    this.underWay.set('sign-out');
    try {
      if (!(await this.mayRestart('guest'))) return;
      const status = await this.ipc.invoke(IPC.session.signOut);
      this.status.change(() => status);
    } catch (error) {
      if (this.isRestarting) return;
      this.toasts.error('Not Signed Out', failureText(error, 'Could not sign out.'));
    } finally {
      this.underWay.set(undefined);
    }
  }

  /** Tells the user when the guest's work is open only because their sign-in could not be read. */
  async offerRestart(): Promise<void> {
    await this.loading;
    const { problem, signedIn } = this.status.value();
    if (!problem || signedIn) return;
    const restarts = await this.confirm.confirm({
      title: 'Your account could not be opened',
      message: `${problem}\n\nOrvane shows the guest's work instead. Yours is still on this computer: start Orvane again once the problem is solved, or sign in again on the Account page.`,
      confirmText: 'Restart Orvane',
      cancelText: 'Continue as guest',
    });
    if (restarts) await this.ipc.invoke(IPC.settings.restartApp).catch(() => undefined);
  }

  private async mayRestart(to: 'account' | 'guest'): Promise<boolean> {
    const question = await this.ipc.invoke(IPC.session.switchQuestion, { to });
    return question === null || this.confirm.confirm({ ...question, icon: 'user' });
  }

  private async load(): Promise<void> {
    try {
      await Promise.all([
        this.status.load(async () => (await this.ipc.invoke(IPC.session.status)) ?? GUEST),
        this.membership.load(async () => (await this.ipc.invoke(IPC.session.organization)) ?? null),
      ]);
    } catch {
      // Without an answer the window shows the guest, who can sign in.
    } finally {
      this.read.set(true);
    }
  }
}

/** "Ada King Lovelace" is AL. */
export function initialsOf(name: string): string {
  const words = name.split(/[\s@._-]+/).filter(Boolean);
  const letters = [words[0], words.length > 1 ? words.at(-1) : undefined].map(
    (word) => [...(word ?? '')][0] ?? '',
  );
  return letters.join('').toUpperCase();
}
