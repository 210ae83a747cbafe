/*
 * Starts the Angular application of the window and reports a failed start as an uncaught error.
 */
import { bootstrapApplication } from '@angular/platform-browser';

import { simulateMissingBridge } from './services/browser-simulation/browser-simulation';
import { RootShellComponent } from './shell/root';
import { windowProviders } from './shell/window-providers';

// Runs before the bootstrap, so that services find a bridge when they are created.
simulateMissingBridge();
bootstrapApplication(RootShellComponent, { providers: windowProviders }).catch(reportError);
