import { Location } from '@angular/common';
import { DOCUMENT, Service, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router, TitleStrategy } from '@angular/router';
import { filter } from 'rxjs';

import { isWorkspaceRoute, normalizeNavPath } from '../kit/navigation/navigation-catalog';
import { AccessibilityService } from '../services/accessibility';
import { SidebarState } from './sidebar/sidebar-state';

/** Screens that fill the whole content area and scroll their own panes. */
const edgeToEdge = ['/assistant', '/marketplace'];

/** Where the window is, and what follows when it goes elsewhere. */
@Service()
export class CurrentRoute {
  private readonly document = inject(DOCUMENT);
  private readonly router = inject(Router);
  private readonly titles = inject(TitleStrategy);
  private readonly accessibility = inject(AccessibilityService);
  private readonly sidebar = inject(SidebarState);
  private readonly current = signal(inject(Location).path() || '/home');
  private readonly spoken = signal('');
  private pending: ReturnType<typeof setTimeout> | undefined;
  private screen: unknown;

  readonly url = this.current.asReadonly();
  readonly path = computed(() => normalizeNavPath(this.url()));
  readonly fillsContent = computed(
    () => edgeToEdge.includes(this.path()) || isWorkspaceRoute(this.path()),
  );
  /** What screen readers hear after a navigation. */
  readonly announcement = this.spoken.asReadonly();

  constructor() {
    this.router.events
      .pipe(
        filter((event) => event instanceof NavigationEnd),
        takeUntilDestroyed(),
      )
      .subscribe(({ urlAfterRedirects }) => this.enter(urlAfterRedirects));
  }

  private enter(url: string): void {
    const [was, is] = [isWorkspaceRoute(this.url()), isWorkspaceRoute(url)];
    if (is && !was) this.sidebar.collapse();
    if (was && !is) this.sidebar.restore();
    const screen: unknown = this.router.routerState.snapshot.root.firstChild?.data['screen'];
    // A screen with several addresses stays when one of them follows on another.
    const isKept = screen !== undefined && screen === this.screen;
    const isSameScreen = isKept || normalizeNavPath(url) === this.path();
    this.screen = screen;
    this.current.set(url);
    clearTimeout(this.pending);
    const before = this.document.activeElement;
    // The new screen has rendered by then.
    this.pending = setTimeout(() => this.arrive(isSameScreen, before));
  }

  private arrive(isSameScreen: boolean, before: Element | null): void {
    const focused = this.document.querySelector('#main-content :focus');
    // Whoever types into a filter that stands in the address goes on typing.
    if (isSameScreen && focused) return;
    // So does who was quicker than this, and is in a field of the new screen or in a dialog already.
    const isInDialog = this.document.activeElement?.closest('cdk-dialog-container');
    if (!isInDialog && (!focused || focused === before)) this.focusContent();
    // The title of the document belongs to the window.
    const title = this.titles.buildTitle(this.router.routerState.snapshot)?.trim() || 'Page';
    const isSpoken = this.accessibility.preferences().routeAnnouncements;
    this.spoken.set(isSpoken ? `${title} loaded` : '');
  }

  /** Moves the focus to the top of the screen. */
  focusContent(): void {
    const content = this.document.getElementById('main-content');
    if (!content) return;
    content.focus({ preventScroll: true });
    content.scrollTop = 0;
    content.scrollLeft = 0;
  }
}
