import { Dialog } from '@angular/cdk/dialog';
import { DestroyRef, afterNextRender, inject } from '@angular/core';
import { Router } from '@angular/router';
import { first } from 'rxjs';

import { TourStore } from '../kit/tour/tour';
import { AccessibilityService } from '../services/accessibility';
import { AccountSessionService } from '../services/account-session';
import { AgentActivityStore } from '../services/agent-activity-store';
import { AppInfoStore } from '../services/app-info-store';
import { InboxLifecycleService } from '../services/inbox-lifecycle';
import { ProviderStore } from '../services/provider-store';
import { ThemeService } from '../services/theme/theme';
import { ConnectivityService } from './network/connectivity';
import { prefetchAtRest } from './sidebar/prefetch';
import { shellDialogs } from './slots';
import { MetricsStore } from './status/metrics-store';

const INBOX_EVERY_MS = 60_000;
const WELCOME_AFTER_MS = 750;

/** Loads what every window knows, once it has drawn itself. What fails shows its own fallback. */
export function loadWindow({ isMainWindow }: { isMainWindow: boolean }): void {
  const theme = inject(ThemeService);
  const accessibility = inject(AccessibilityService);
  const inbox = inject(InboxLifecycleService);
  const appInfo = inject(AppInfoStore);
  const providers = inject(ProviderStore);
  const metrics = inject(MetricsStore);
  const account = inject(AccountSessionService);
  const connectivity = inject(ConnectivityService);
  const welcome = prepareWelcome();
  const router = inject(Router);
  const owner = inject(DestroyRef);
  owner.onDestroy(() => connectivity.stop());
  // A screen that opens later shows what its agent has done until then.
  inject(AgentActivityStore).start();

  afterNextRender(async () => {
    connectivity.start();
    await Promise.allSettled([
      theme.init(),
      accessibility.init(),
      inbox.refresh(),
      appInfo.load(),
      providers.load(),
      metrics.load(),
    ]);
    if (owner.destroyed) return;
    const poll = setInterval(() => inbox.refresh().catch(() => undefined), INBOX_EVERY_MS);
    owner.onDestroy(() => clearInterval(poll));
    if (!isMainWindow) return;
    void account.offerRestart();
    // Whoever types right after its key must not be faster than its code.
    void shellDialogs.commandCenter.load();
    welcome();
    void prefetchAtRest(router.config);
  });
}

/** Welcomes a new user with a tour, a moment after the returned function is called. */
function prepareWelcome(): () => void {
  const dialog = inject(Dialog);
  const tours = inject(TourStore);
  return () => {
    const { dontShowWelcomeOnLaunch, welcomeDismissed } = tours.preferences();
    const { status } = tours.progress()['getting-started-overview'] ?? {};
    if (dontShowWelcomeOnLaunch || welcomeDismissed || status === 'completed') return;
    setTimeout(() => {
      // Whoever is quicker finishes first: at once when no dialog is open.
      dialog.afterAllClosed.pipe(first()).subscribe(() => {
        if (!tours.isTourActive()) tours.openWelcome();
      });
    }, WELCOME_AFTER_MS);
  };
}
