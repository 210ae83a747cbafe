import { bootstrapApplication } from '@angular/platform-browser';

import { RootShellComponent } from './shell/root';
import { windowProviders } from './shell/window-providers';

bootstrapApplication(RootShellComponent, { providers: windowProviders }).catch(reportError);
