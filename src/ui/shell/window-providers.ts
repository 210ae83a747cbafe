import { DEFAULT_DIALOG_CONFIG, DialogConfig } from '@angular/cdk/dialog';
import { OVERLAY_DEFAULT_CONFIG } from '@angular/cdk/overlay';
import type { EnvironmentProviders, Provider } from '@angular/core';
import {
  RouteReuseStrategy,
  provideRouter,
  withComponentInputBinding,
  withHashLocation,
  withRouterConfig,
} from '@angular/router';

import { escapeClosesDialogs } from '../kit/dialog/escape-closes';
import { loseSecondClicks } from '../kit/dialog/second-clicks';
import { KeptScreens } from './kept-screens';
import { routes } from './routes';

/** Every dialog closes itself, unless its opener says otherwise. */
const dialogDefaults = Object.assign(new DialogConfig(), {
  hasBackdrop: true,
  backdropClass: 'qx-dialog-backdrop',
  disableClose: true,
  closeOnNavigation: false,
  closeOnOverlayDetachments: false,
  autoFocus: false,
  restoreFocus: true,
  ariaModal: true,
});

/** What every window runs with. */
export const windowProviders: (Provider | EnvironmentProviders)[] = [
  // The main process names the route of a window in the fragment of its address.
  provideRouter(
    routes,
    withHashLocation(),
    withComponentInputBinding(),
    // Whoever goes back and then stays after all finds the way back as it was.
    withRouterConfig({ canceledNavigationResolution: 'computed' }),
  ),
  { provide: RouteReuseStrategy, useClass: KeptScreens },
  // In the browser's own top layer, dialogs would cover the toasts.
  { provide: OVERLAY_DEFAULT_CONFIG, useValue: { usePopover: false } },
  { provide: DEFAULT_DIALOG_CONFIG, useValue: dialogDefaults },
  loseSecondClicks,
  escapeClosesDialogs,
];
