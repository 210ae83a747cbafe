import { provideZonelessChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';

import { Root } from './shell/root';

bootstrapApplication(Root, { providers: [provideZonelessChangeDetection()] }).catch(
  (error: unknown) => reportError(error),
);
