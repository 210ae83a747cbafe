/*
 * Turns the state of several stores into what the sidebar's foot shows: health, version and a row
 * of tools. Small computed values each describe one tool as a plain object, and tools collects
 * them in the order of display. A change in a store thus reaches the foot without any subscription
 * here. Clicks go the other way, to a route, a dialog, the update or the theme.
 */
import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import type { IconName } from '../../kit/icon/icons';
import { isNavItemActive } from '../../kit/navigation/navigation-catalog';
import { UserAvatarComponent } from '../../kit/user-avatar/user-avatar';
import { AccountSessionService } from '../../services/account-session';
import { AppInfoStore } from '../../services/app-info-store';
import { InboxLifecycleService } from '../../services/inbox-lifecycle';
import { ProviderStore } from '../../services/provider-store';
import { SyncStatusService } from '../../services/sync-status';
import { ThemeService } from '../../services/theme/theme';
import { ToastService } from '../../services/toast';
import { UpdateStore } from '../../services/update-store';
import { CurrentRoute } from '../current-route';
import { ShellDialogs } from '../dialogs';
import { ConnectivityService } from '../network/connectivity';
import { MetricsStore } from '../status/metrics-store';
import { SupportUnreadService } from '../status/support-unread';
import { prefetchScreen } from './prefetch';
import { SidebarState } from './sidebar-state';
import { describeHealth, describeVersion } from './status-texts';

/** A link or a button at the foot. */
interface Tool {
  /** The user's picture stands where none is named. */
  readonly icon?: IconName;
  readonly label: string;
  readonly title: string;
  /** What screen readers say while no label shows; the title where it is missing. */
  readonly name?: string;
  /**
   * The tools below have either a path or a run, not both; the type doesn't enforce that.
   */
  readonly path?: string;
  readonly run?: () => void;
  /**
   * A text, since large counts are cut to "99+" or "9+". It is left out when nothing is unread.
   */
  readonly unread?: string;
  /** Asks for attention without a number. */
  readonly isMarked?: boolean;
}

/** How the application is, and the ways to all that is not in the menu. */
@Component({
  selector: 'qx-sidebar-foot',
  imports: [IconComponent, RouterLink, UserAvatarComponent],
  templateUrl: './sidebar-foot.html',
  styleUrl: './sidebar-foot.css',
  host: {
    '[class.qx-sidebar-footer-update]': 'version().isNews',
    '[style.--qx-health-color]': "version().isNews ? 'var(--qx-primary)' : health().color",
  },
})
export class SidebarFootComponent {
  /** A collapsed sidebar shows the labels, which then are the names. */
  protected readonly state = inject(SidebarState);
  private readonly route = inject(CurrentRoute);
  private readonly dialogs = inject(ShellDialogs);
  private readonly theme = inject(ThemeService);
  private readonly toasts = inject(ToastService);
  private readonly updates = inject(UpdateStore);
  private readonly appInfo = inject(AppInfoStore);
  private readonly providers = inject(ProviderStore);
  private readonly inbox = inject(InboxLifecycleService);
  private readonly support = inject(SupportUnreadService);
  private readonly metrics = inject(MetricsStore);
  private readonly connectivity = inject(ConnectivityService);
  private readonly session = inject(AccountSessionService);
  private readonly sync = inject(SyncStatusService);

  protected readonly health = computed(() =>
    describeHealth(this.connectivity.online(), this.metrics.health()),
  );
  protected readonly version = computed(() =>
    describeVersion(this.updates.state(), this.appInfo.info().version),
  );
  /** What a click on the version does. */
  protected readonly versionAction = computed((): (() => unknown) => {
    // The status picks the function in advance and the click only calls it: an available update is
    // downloaded, a finished one opens its dialog, and any other status leads to the health
    // dialog.
    const { status } = this.updates.state();
    if (status === 'available') return () => this.updates.download();
    if (status === 'ready') return () => this.dialogs.show('updateReady');
    return () => this.dialogs.show('health');
  });

  /**
   * The fields read here are initialised further down. That works because a computed runs only
   * when it is first read, after the instance is complete; a plain array would call undefined.
   * Tools that change are computed and called, the fixed ones are plain objects.
   */
  protected readonly tools = computed(() => [
    this.agents(),
    this.notifications(),
    this.supportTickets(),
    this.shortcuts,
    this.modeSwitch(),
    this.account(),
    this.settings,
  ]);

  private readonly agents = computed((): Tool => {
    // Without a configured agent the entry is marked and its title says what can't run yet. The
    // link stays the same, as that page is where one is set up.
    const isReady = this.providers.isAgentConfigured();
    return {
      icon: 'robot',
      label: 'Agents',
      path: '/agents',
      title: isReady
        ? 'Agents — configure AI models and providers'
        : 'No AI agent configured yet — set one up to run tasks, projects and workflows',
      isMarked: !isReady,
    };
  });

  private readonly notifications = computed((): Tool => {
    const count = this.inbox.unreadCount();
    // The const assertion keeps "bell" a literal; as a mere string it would not fit IconName after
    // the spread.
    const inbox = { icon: 'bell', label: 'Inbox', path: '/inbox' } as const;
    if (count === 0) {
      return { ...inbox, title: 'Notifications — Open Inbox', name: 'Notifications' };
    }
    // No name is given here, so screen readers get the title with the exact count. The badge shows
    // 99 as "99" and 100 as "99+".
    return {
      ...inbox,
      title: `${count} unread notification(s) — Open Inbox`,
      unread: count > 99 ? '99+' : `${count}`,
    };
  });

  private readonly supportTickets = computed((): Tool => {
    const count = this.support.unread();
    const support = { icon: 'ticket', label: 'Support', path: '/support' } as const;
    if (count === 0) {
      return { ...support, title: 'Support — raise and track tickets', name: 'Support' };
    }
    // The badge is cut earlier than the inbox's: 9 stays "9", 10 becomes "9+". Title and name keep
    // the full number, so 12 reads "Support, 12 updates".
    return {
      ...support,
      title: `${count} support update(s)`,
      name: `Support, ${count} updates`,
      unread: count > 9 ? '9+' : `${count}`,
    };
  });

  private readonly shortcuts: Tool = {
    icon: 'help',
    label: 'Shortcuts',
    title: 'Keyboard shortcuts',
    run: () => void this.dialogs.show('shortcuts'),
  };

  private readonly modeSwitch = computed((): Tool => {
    // Icon and label name the mode that a click leads to, not the current one: in dark mode they
    // are a sun and "Light mode".
    const isDark = this.theme.themeMode() === 'dark';
    return {
      icon: isDark ? 'sun' : 'moon',
      label: isDark ? 'Light mode' : 'Dark mode',
      title: isDark ? 'Switch to light mode' : 'Switch to dark mode',
      run: () => void this.switchMode(),
    };
  });

  private readonly account = computed((): Tool => {
    // No icon on purpose of the type's rule: the user's picture takes its place.
    const account = { label: 'Account', path: '/account' };
    // The order decides which message wins. With an expired session and a sync conflict at once,
    // the title asks to sign in again, and the conflict shows only after that.
    if (this.session.expired()) {
      return { ...account, title: 'Account — sign in again', isMarked: true };
    }
    if (this.sync.status()?.state === 'conflict') {
      return { ...account, title: 'Account — Auto Sync needs your decision', isMarked: true };
    }
    // Only a missing address, null or undefined, reads "not signed in". This case carries no mark,
    // because being signed out asks for nothing.
    return { ...account, title: `Account — ${this.session.email() ?? 'not signed in'}` };
  });

  private readonly settings: Tool = {
    icon: 'settings',
    label: 'Settings',
    title: 'Settings',
    path: '/settings',
  };

  /**
   * A template reaches only members of its class, so the imported function is offered as one.
   */
  protected readonly prefetch = prefetchScreen;

  protected isActive(path: string): boolean {
    return isNavItemActive(path, this.route.url());
  }

  private async switchMode(): Promise<void> {
    // The toggle is passed as a function, so orTell itself starts it and has the text for a
    // failure at hand.
    await this.toasts.orTell('The new mode could not be saved', () => this.theme.toggleMode());
  }
}
