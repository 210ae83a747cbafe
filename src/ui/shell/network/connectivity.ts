/*
 * Decides whether the window counts as online and publishes that as read-only signals. Evidence
 * comes from browser events, IPC messages and a check repeated every 30 seconds. Each verdict ends
 * in commit, which voids a check in flight, stores the new state and announces a change of the
 * online flag. A check takes a token from LatestRequest before it asks, and drops its answer if a
 * later decision has taken another. Nothing is listened to before start, and stop ends the
 * listeners, the timer and the claim of a running check.
 */
import { Service, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';

import { IpcClient, IpcError } from '../../services/ipc-client';
import { LatestRequest } from '../../services/latest-request';

export interface ConnectivityState {
  /** Whether cloud, marketplace and AI actions are expected to work. */
  readonly online: boolean;
  readonly checking: boolean;
  /** What found the connection missing: the browser, a check, or a check that itself failed. */
  readonly reason: 'browser' | 'probe' | 'error' | null;
  /** A sentence for the user; empty while online. */
  readonly message: string;
  /** ISO 8601. */
  readonly lastCheckedAt: string | null;
}

type OfflineReason = NonNullable<ConnectivityState['reason']>;
type Decision = Pick<ConnectivityState, 'online' | 'reason' | 'message'>;

const CHECK_EVERY_MS = 30_000;
const ANNOUNCED_FOR_MS = 5000;

const messages = {
  browser:
    'This device is offline. Local work remains available, but cloud, Marketplace and AI actions may be unavailable.',
  probe:
    'Orvane could not reach its services. Local work remains available while you check your network, VPN or firewall.',
  marked:
    'Orvane could not reach its services. Local work remains available while you check your connection.',
  // An empty cause is filtered out, so the two fixed sentences are joined by a single space.
  error: (cause: string) =>
    ['The connectivity check could not complete.', cause, 'Local work remains available.']
      .filter(Boolean)
      .join(' '),
};

const connected: Decision = { online: true, reason: null, message: '' };
const unplugged: Decision = { online: false, reason: 'browser', message: messages.browser };

const announcements = {
  lost: 'Connection unavailable. Local work remains available.',
  restored: 'Connection restored. Cloud, Marketplace and AI actions are available again.',
};

/** Whether the outside world can be reached. Whatever is decided later beats a check in flight. */
@Service()
export class ConnectivityService {
  private readonly ipc = inject(IpcClient);
  private readonly decisions = new LatestRequest();
  /**
   * Seeded from the browser's own flag, so a window that opens offline announces nothing: the
   * first offline commit finds no flip.
   */
  private readonly current = signal<ConnectivityState>({
    ...(isBrowserOnline() ? connected : unplugged),
    checking: false,
    lastCheckedAt: null,
  });
  private readonly spoken = signal('');
  private silence: ReturnType<typeof setTimeout> | undefined;
  /**
   * Shared by the callers of refresh while a check runs. Overrule empties it, so the next refresh
   * asks anew instead of joining a void check.
   */
  private pendingCheck: Promise<boolean> | undefined;
  private following: AbortController | undefined;

  readonly state = this.current.asReadonly();
  readonly online = computed(() => this.state().online);
  readonly checking = computed(() => this.state().checking);
  /** What screen readers hear when the connection goes or comes back. */
  readonly announcement = this.spoken.asReadonly();

  start(): void {
    // A second start would double the listeners and the timer.
    if (this.following) return;
    const following = (this.following = new AbortController());
    // The controller itself serves as the listener options, since they take a signal property; one
    // abort thus removes both listeners.
    addEventListener('online', () => void this.refresh(true), following);
    addEventListener('offline', () => this.markBrowserOffline(), following);
    const unsubscribe = this.ipc.on(IPC_EVENTS.networkStatusChanged, (status) => {
      // Object turns null or undefined into an empty object, so a status without a true flag
      // counts as offline instead of throwing.
      if (Object(status).online === true) this.commitOnline();
      else this.commitOffline('probe', messages.probe);
    });
    const timer = setInterval(() => void this.refresh(), CHECK_EVERY_MS);
    following.signal.addEventListener('abort', () => {
      unsubscribe();
      clearInterval(timer);
    });
    void this.refresh();
  }

  stop(): void {
    this.following?.abort();
    this.following = undefined;
    clearTimeout(this.silence);
    // Without this, a check still in flight could commit its answer after the stop.
    this.overrule();
  }

  /** Checks now, or joins the check under way, and answers whether the window is online. */
  async refresh(browserOnline = isBrowserOnline()): Promise<boolean> {
    if (!browserOnline) {
      this.markBrowserOffline();
      return false;
    }
    if (this.ipc.isBrowserMode) {
      this.commitOnline(); // Nobody else can be asked.
      return true;
    }
    this.pendingCheck ??= this.check();
    return this.pendingCheck;
  }

  markBrowserOffline(): void {
    this.markOffline('browser');
  }

  markOffline(reason: OfflineReason): void {
    this.commitOffline(reason, reason === 'browser' ? messages.browser : messages.marked);
  }

  commitOffline(reason: OfflineReason, message: string): void {
    this.commit({ online: false, reason, message }, announcements.lost);
  }

  commitOnline(): void {
    this.commit(connected, announcements.restored);
  }

  private async check(): Promise<boolean> {
    const isLatest = this.decisions.begin();
    this.current.update((state) => ({ ...state, checking: true }));
    try {
      const reachable = await this.ipc.invoke(IPC.metrics.checkConnectivity);
      // A decision made during the wait stands. The field pendingCheck is left alone too, because
      // it may already hold a newer check.
      if (!isLatest()) return this.online();
      if (reachable === true) this.commitOnline();
      else this.commitOffline('probe', messages.probe);
    } catch (error) {
      if (!isLatest()) return this.online();
      if (error instanceof IpcError) this.commitOffline('error', messages.error(error.message));
      // No answer at all, as while the application ends, says nothing about the network.
      else this.overrule();
    }
    return this.online();
  }

  private commit(decision: Decision, announcement: string): void {
    // Has to be read before the state is set. Going from online to offline is a flip; a further
    // failed check while offline only renews reason, message and time.
    const flips = decision.online !== this.online();
    this.overrule();
    this.current.set({ ...decision, checking: false, lastCheckedAt: new Date().toISOString() });
    if (flips) this.announce(announcement);
  }

  /** Makes the answer of a check in flight void. */
  private overrule(): void {
    this.decisions.begin();
    this.pendingCheck = undefined;
    this.current.update((state) => ({ ...state, checking: false }));
  }

  private announce(text: string): void {
    // Gives each text its full 5 seconds. If the loss is spoken at 0 s and the return at 3 s, the
    // first timer would otherwise blank the second text at 5 s instead of 8 s.
    clearTimeout(this.silence);
    this.spoken.set(text);
    this.silence = setTimeout(() => this.spoken.set(''), ANNOUNCED_FOR_MS);
  }
}

function isBrowserOnline(): boolean {
  // Only an explicit false means offline; a missing navigator yields undefined and counts as
  // online.
  return globalThis.navigator?.onLine !== false;
}
