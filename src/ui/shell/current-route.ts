import { DOCUMENT, Service, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router } from '@angular/router';
import { filter } from 'rxjs';

import { isWorkspaceRoute, normalizeNavPath } from '../kit/navigation/navigation-catalog';
import { SidebarState } from './sidebar-state';

/** Screens that fill the whole content area and scroll their own panes. */
const edgeToEdge = ['/assistant', '/marketplace'];

/** Where the window is, and what follows when it goes elsewhere. */
@Service()
export class CurrentRoute {
  private readonly document = inject(DOCUMENT);
  private readonly sidebar = inject(SidebarState);
  private readonly current = signal('');
  private readonly spoken = signal('');
  private pending: ReturnType<typeof setTimeout> | undefined;

  readonly url = this.current.asReadonly();
  readonly fillsContent = computed(
    () => edgeToEdge.includes(normalizeNavPath(this.url())) || isWorkspaceRoute(this.url()),
  );
  /** What screen readers hear after a navigation. */
  readonly announcement = this.spoken.asReadonly();

  constructor() {
    inject(Router)
      .events.pipe(
        filter((event) => event instanceof NavigationEnd),
        takeUntilDestroyed(),
      )
      .subscribe(({ urlAfterRedirects }) => this.enter(urlAfterRedirects));
  }

  private enter(url: string): void {
    if (isWorkspaceRoute(url) && !isWorkspaceRoute(this.url())) this.sidebar.collapse();
    this.current.set(url);
    clearTimeout(this.pending);
    // The new screen has rendered by then.
    this.pending = setTimeout(() => this.arrive());
  }

  private arrive(): void {
    this.focusContent();
    this.spoken.set(`${this.document.title.trim() || 'Page'} loaded`);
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
