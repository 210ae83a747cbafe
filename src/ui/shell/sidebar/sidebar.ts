/*
 * Draws the navigation of the main window from the user's favorites and the fixed catalog. The
 * favorites signal feeds two paths: the list of pinned links, and the set of pinned pages that is
 * taken out of the menu below, so a page pinned as a whole is not listed twice. Removing a
 * favorite therefore updates both lists by itself, and the component only adds the spoken notice
 * and the new place of the focus. Which entry is active follows from the current route.
 */
import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  signal,
} from '@angular/core';
import { Router, RouterLink } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { iconNamed } from '../../kit/icon/icons';
import { KeyboardScopeService } from '../../kit/keyboard/keyboard-scope';
import { formatShortcutLabel } from '../../kit/keyboard/platform';
import type { CommandCenterEntry } from '../../kit/navigation/command-entry';
import { PRIMARY_NAV_ITEMS, isNavItemActive } from '../../kit/navigation/navigation-catalog';
import { NavigationPreferencesService } from '../../kit/navigation/navigation-preferences';
import { CurrentRoute } from '../current-route';
import { ShellDialogs } from '../dialogs';
import { menuWithout, pinnedPages } from './menu';
import { prefetchScreen } from './prefetch';
import { SidebarFootComponent } from './sidebar-foot';
import { SidebarState } from './sidebar-state';

const ANNOUNCED_FOR_MS = 3000;

/** The main window's navigation. Collapsed, it shows icons and widens under the pointer. */
@Component({
  selector: 'qx-sidebar',
  imports: [IconButtonComponent, IconComponent, RouterLink, SidebarFootComponent],
  templateUrl: './sidebar.html',
  styleUrl: './sidebar.css',
  host: {
    class: 'qx-sidebar-wrapper',
    '[class.collapsed]': 'state.collapsed()',
    '[class.narrow]': 'state.narrow()',
  },
})
export class SidebarComponent {
  protected readonly state = inject(SidebarState);
  protected readonly dialogs = inject(ShellDialogs);
  private readonly preferences = inject(NavigationPreferencesService);
  private readonly keys = inject(KeyboardScopeService);
  private readonly route = inject(CurrentRoute);
  private readonly router = inject(Router);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly injector = inject(Injector);

  /**
   * Recomputed whenever the favorites change. Each entry keeps its id, label and path, which
   * removal and the active check need, while the icon name is resolved and the path parsed for the
   * link.
   */
  protected readonly favorites = computed(() =>
    this.preferences.favorites().map((entry) => ({
      ...entry,
      icon: iconNamed(entry.icon),
      // Unlike a text, it keeps the query of the path.
      link: this.router.parseUrl(entry.path),
    })),
  );
  private readonly pinned = computed(() => pinnedPages(this.preferences.favorites()));
  /**
   * Follows the favorites through the pinned pages, so unpinning a page brings it back to the menu
   * without further steps.
   */
  protected readonly items = computed(() => menuWithout(this.pinned(), PRIMARY_NAV_ITEMS));
  protected readonly showsMarketplace = computed(() => !this.pinned().has('/marketplace'));
  /** Empty while the keys belong to the screen's own search. */
  protected readonly searchKeys = computed(() =>
    this.keys.hasOwner('mod+k') ? '' : formatShortcutLabel('mod+K'),
  );
  /** What screen readers hear when a favorite goes. */
  protected readonly announcement = signal('');
  /**
   * The timer that will empty the announcement, kept so that a later removal can cancel it.
   */
  private silence: ReturnType<typeof setTimeout> | undefined;

  protected readonly prefetch = prefetchScreen;

  protected isActive(path: string): boolean {
    return isNavItemActive(path, this.route.url());
  }

  /** An entry that opens something by its query is active only there. */
  protected isFavoriteActive({ path }: CommandCenterEntry): boolean {
    // With a query the whole URL must match: '/integrations?edit=I1' is not active on
    // '/integrations'. Without one the same rule applies as for the menu.
    return path.includes('?') ? path === this.route.url() : this.isActive(path);
  }

  protected removeFavorite({ id, label }: CommandCenterEntry): void {
    // When nothing was removed, nothing is announced and the focus stays where it is.
    if (!this.preferences.removeFavorite(id)) return;
    // Without this, the timer of an earlier removal would cut the new text short. After removals
    // at 0 and 2000 ms, the second text would go at 3000 ms instead of 5000.
    clearTimeout(this.silence);
    this.announcement.set(`${label} removed from favorites`);
    this.silence = setTimeout(() => this.announcement.set(''), ANNOUNCED_FOR_MS);
    // The button goes, and the focus must not go with it.
    const focusMenu = () => this.element.nativeElement.querySelector('a')?.focus();
    // Waits for the render that takes the button away, then focuses the first link in the sidebar.
    // The injector is handed over because a click handler runs outside an injection context.
    afterNextRender(focusMenu, { injector: this.injector });
  }
}
