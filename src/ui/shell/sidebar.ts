/*
 * Supplies the sidebar's template with the menu from the catalog, the entries at its foot and the
 * current route. Whether it is folded comes from the shared SidebarState, while the pointer is
 * tracked here; the host classes follow from both.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IconComponent } from '../kit/icon/icon';
import type { IconName } from '../kit/icon/icons';
import { formatShortcutLabel } from '../kit/keyboard/platform';
import {
  PRIMARY_NAV_ITEMS,
  SECONDARY_NAV_ITEMS,
  isNavItemActive,
} from '../kit/navigation/navigation-catalog';
import { ThemeService } from '../services/theme/theme';
import { CurrentRoute } from './current-route';
import { ShellDialogs } from './dialogs';
import { SidebarState } from './sidebar-state';

/**
 * The catalog's secondary entries come first, then three fixed ones.
 */
const footItems: readonly { path: string; label: string; icon: IconName }[] = [
  ...SECONDARY_NAV_ITEMS,
  { path: '/inbox', label: 'Inbox', icon: 'bell' },
  { path: '/support', label: 'Support', icon: 'ticket' },
  { path: '/settings', label: 'Settings', icon: 'settings' },
];

/** The main window's navigation. Collapsed, it shows icons and widens under the pointer. */
@Component({
  selector: 'qx-sidebar',
  imports: [IconComponent, RouterLink],
  templateUrl: './sidebar.html',
  styleUrl: './sidebar.css',
  host: {
    class: 'qx-sidebar-wrapper',
    '[class.collapsed]': 'state.collapsed()',
    '[class.narrow]': 'narrow()',
  },
})
export class SidebarComponent {
  protected readonly state = inject(SidebarState);
  protected readonly theme = inject(ThemeService);
  protected readonly dialogs = inject(ShellDialogs);
  private readonly route = inject(CurrentRoute);

  protected readonly items = PRIMARY_NAV_ITEMS;
  protected readonly footItems = footItems;
  protected readonly searchKeys = formatShortcutLabel('mod+K');

  protected readonly hovered = signal(false);
  /**
   * Under the pointer only this turns false; collapsed stays true, so the host keeps that class
   * while the sidebar is widened.
   */
  protected readonly narrow = computed(() => this.state.collapsed() && !this.hovered());

  protected isActive(path: string): boolean {
    return isNavItemActive(path, this.route.url());
  }

  protected toggleMode(): void {
    // Nobody awaits the change of mode, so a failure is handed to reportError instead of ending as
    // an unhandled rejection.
    this.theme.toggleMode().catch(reportError);
  }
}
