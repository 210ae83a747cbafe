/*
 * Keeps a picture of how webhook deliveries reach this computer and carries out the user's changes
 * to it. Two values read over IPC, the webhook info and the relay info, are the base from which
 * the address and the public state are computed. After start() they are read again every five
 * seconds until the injector is destroyed. Connecting, repairing, disconnecting, starting and
 * stopping share one path: call the channel, read everything again together with the trigger list,
 * then tell the user how it went.
 */
import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import { type RelayInfo, isDeliveryActive } from '#shared/records/public-access';
import type { TunnelStatus, WebhookInfo } from '#shared/records/webhook';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { AccountSessionService } from '../../../../services/account-session';
import { IpcClient } from '../../../../services/ipc-client';
import { LoadedValue } from '../../../../services/loaded-value';
import { ToastService } from '../../../../services/toast';
import { TriggerListView } from '../list/trigger-list-view';
import { TriggerStore } from '../trigger-store';

const REFRESH_EVERY = 5000;
/** How long a tunnel that is still starting is looked after, and how often. */
const TUNNEL_WATCH = { longest: 40_000, every: 3000 };

const NO_TUNNEL = 'Could not open a tunnel. Connect the managed relay instead.';

/** Whether services can reach this computer, and the two ways to let them. */
@Injectable()
export class PublicAccess {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirm = inject(ConfirmService);
  private readonly account = inject(AccountSessionService);
  private readonly store = inject(TriggerStore);
  private readonly list = inject(TriggerListView);

  /**
   * Null means not read yet, which readers must keep apart from a known state that is not public.
   */
  private readonly loadedInfo = new LoadedValue<WebhookInfo | null>(null);
  private readonly loadedRelay = new LoadedValue<RelayInfo | null>(null);
  readonly info = this.loadedInfo.value;
  readonly relay = this.loadedRelay.value;

  /**
   * Shared by connecting, repairing and disconnecting, so the relay card shows any of them as
   * busy. The tunnel has its own signal.
   */
  readonly relayBusy = signal(false);
  /** What is being done with the tunnel. */
  readonly tunnelWork = signal<'opening' | 'stopping' | null>(null);
  readonly isOpen = signal(false);

  /**
   * A relay that is not read yet and an empty error both count as healthy.
   */
  readonly relayUnhealthy = computed(() => Boolean(this.relay()?.lastError));
  /** Triggers can be reached, so that new ones are worth making. */
  readonly isPublic = computed(() => {
    const info = this.info();
    return info !== null && isDeliveryActive(info, this.relay());
  });
  readonly relayName = computed(
    () => `${this.account.organization()?.organizationName || 'Orvane'} Managed Relay`,
  );
  /** Where the addresses of triggers are. */
  readonly endpoint = computed(() => {
    const info = this.info();
    // Before the first read the mode is undefined, so this gives an empty text. Any mode but the
    // relay uses the base address of the webhook info.
    if (info?.mode !== 'relay') return info?.baseUrl ?? '';
    // The placeholder is part of the value, so follow() sees the step from it to the real address
    // as a change and reloads the triggers.
    return this.relay()?.publicBaseUrl || 'Assigning URLs…';
  });

  /**
   * Read after each wait that can outlast the owner, as clearing the timer does not stop a method
   * that is halfway through.
   */
  private isGone = false;
  /**
   * Keeps a second start of the tunnel from running a second watch, which would announce the
   * result twice.
   */
  private isWatching = false;
  private refreshTimer: ReturnType<typeof setInterval> | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      this.isGone = true;
      clearInterval(this.refreshTimer);
    });
  }

  /** Reads how things stand, and follows it from then on. */
  async start(): Promise<void> {
    await this.readAll();
    // If the owner went away during the first read, the cleanup has already run, and a timer set
    // now would never be cleared.
    if (this.isGone) return;
    // Call start() once only: a second timer would overwrite this handle, and the first could no
    // longer be stopped.
    this.refreshTimer = setInterval(() => void this.follow(), REFRESH_EVERY);
  }

  async connectRelay(): Promise<void> {
    await this.toasts.once(this.relayBusy, 'Relay Connection Failed', async () => {
      const relay = await this.ipc.invoke(IPC.webhook.relayConnect);
      await this.refresh();
      // The call can succeed and still bring back an error, which means connected but paused. The
      // answer itself is checked, since the read before it may have failed and left an older value
      // in the signal.
      if (relay.lastError) this.warnOfPause(relay);
      else this.toasts.success('Relay Connected', 'Webhook URLs now work on any network.');
    });
  }

  /** Gives every trigger its address anew, and fetches what waits. */
  async repairRelay(): Promise<void> {
    await this.toasts.once(this.relayBusy, 'Relay Repair Failed', async () => {
      const relay = await this.ipc.invoke(IPC.webhook.relaySync);
      await this.refresh();
      if (relay.lastError) return this.warnOfPause(relay);
      this.toasts.success(
        'Relay Ready',
        'Your webhook URLs are synchronized and delivering to this computer.',
      );
    });
  }

  async disconnectRelay(): Promise<void> {
    // Asks only if something would stop working: the relay is the way in use and at least one
    // webhook depends on it. With the tunnel in use, or with mailboxes alone, it disconnects
    // without a question.
    const isUsed = this.info()?.mode === 'relay' && this.store.webhooks().length > 0;
    const isSure =
      !isUsed ||
      (await this.confirm.confirm({
        title: 'Disconnect the relay?',
        message:
          'Services cannot reach your webhook triggers until you connect it again. Mailboxes go on as before.',
        confirmText: 'Disconnect',
      }));
    if (!isSure) return;
    // Starts after the question, so the buttons do not show as busy while the dialog is open.
    await this.toasts.once(this.relayBusy, 'Relay Not Disconnected', async () => {
      await this.ipc.invoke(IPC.webhook.relayDisconnect);
      await this.refresh();
      this.toasts.info('Relay Disconnected', 'Connect it again at any time.');
    });
  }

  async startTunnel(): Promise<void> {
    await this.toasts.once([this.tunnelWork, 'opening'], 'Tunnel Failed', async () => {
      const { tunnel } = await this.ipc.invoke(IPC.webhook.startTunnel);
      // Has to come before the branches, because the relay case reads the fresh info. That case
      // also stands before "starting": while the relay delivers, a slow tunnel gets a warning and
      // is not watched.
      await this.refresh();
      if (tunnel.status === 'on') this.tellTunnelIsOn();
      else if (tunnel.status === 'off')
        return; // Stopped meanwhile.
      else if (this.info()?.mode === 'relay' && this.isPublic()) {
        this.toasts.warning(
          'Tunnel Unavailable',
          'The managed relay remains active, so webhook delivery is still working.',
        );
      } else if (tunnel.status === 'starting') {
        this.toasts.info(
          'Connecting…',
          'The tunnel did not answer on the first try — retrying automatically.',
        );
        // Not awaited, so the opening ends here and not only after the watch, which can take some
        // 40 seconds.
        void this.watchTunnel();
      } else this.tellTunnelFailed(tunnel);
    });
  }

  /** Also while it opens. */
  async stopTunnel(): Promise<void> {
    // Refuses only a second stop. While the tunnel is opening this goes on and replaces "opening"
    // with "stopping".
    if (this.tunnelWork() === 'stopping') return;
    this.tunnelWork.set('stopping');
    await this.toasts.orTell('Tunnel Not Stopped', async () => {
      await this.ipc.invoke(IPC.webhook.stopTunnel);
      await this.refresh();
      this.toasts.info('Tunnel Stopped', 'Its address leads nowhere now.');
    });
    this.tunnelWork.set(null);
  }

  /** A tunnel that was lost can open at another address, and the triggers move along. */
  private async follow(): Promise<void> {
    // Taken before the read, which changes it. The triggers are loaded again only if the address
    // differs, not on every round.
    const before = this.endpoint();
    await this.readAll();
    if (this.endpoint() !== before) await this.store.load().catch(() => undefined);
  }

  private async watchTunnel(): Promise<void> {
    if (this.isWatching) return;
    this.isWatching = true;
    const end = Date.now() + TUNNEL_WATCH.longest;
    // The limit is checked before each wait. If reads took no time, rounds would begin at 0, 3 and
    // so on up to 39 seconds, so the last of 14 reads comes at about 42.
    while (Date.now() < end && !this.isGone) {
      await new Promise((resolve) => setTimeout(resolve, TUNNEL_WATCH.every));
      if (this.isGone) break;
      // A failed read leaves the status at "starting", so the loop simply tries again.
      await this.readInfo().catch(() => undefined);
      const tunnel = this.info()?.tunnel;
      if (tunnel?.status === 'starting') continue;
      if (tunnel?.status === 'on') {
        this.tellTunnelIsOn();
        await this.list.refresh();
      } else if (tunnel?.status === 'error') this.tellTunnelFailed(tunnel);
      // Reached for any status but "starting". A tunnel that was switched off meanwhile ends the
      // watch without a message.
      break;
    }
    this.isWatching = false;
  }

  /** The addresses of all triggers change along with the way they are published. */
  private async refresh(): Promise<void> {
    await Promise.all([this.readAll(), this.list.refresh()]);
  }

  /** What cannot be read stays as it was. */
  private async readAll(): Promise<void> {
    await Promise.all([this.readInfo().catch(() => undefined), this.readRelay()]);
  }

  /**
   * Rejects when the read fails, unlike readRelay(), so both callers catch it themselves.
   */
  private async readInfo(): Promise<void> {
    await this.loadedInfo.load(() => this.ipc.invoke(IPC.webhook.info));
  }

  private async readRelay(): Promise<void> {
    await this.loadedRelay
      .load(() => this.ipc.invoke(IPC.webhook.relayInfo))
      .catch(() => undefined);
  }

  private warnOfPause({ lastError }: RelayInfo): void {
    // Drops a final full stop because the sentence adds its own: "Timed out." becomes "Delivery is
    // paused: Timed out."
    const reason = (lastError || 'the relay could not be reached').replace(/\.$/, '');
    this.toasts.warning(
      'Relay Needs Attention',
      `Delivery is paused: ${reason}. Orvane will keep retrying automatically.`,
    );
  }

  private tellTunnelIsOn(): void {
    this.toasts.success('Tunnel Started', 'Trigger URLs are now reachable from the internet.');
  }

  private tellTunnelFailed({ error }: TunnelStatus): void {
    this.toasts.error('Tunnel Failed', error || NO_TUNNEL);
  }
}
