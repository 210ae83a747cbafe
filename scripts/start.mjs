// Runs the application: builds what is stale, then hands this process over to the main program.
import { enableCompileCache } from 'node:module';

import { buildStale } from './build.mjs';
import { requireBrowser } from './browser.mjs';

enableCompileCache();
process.env.ORVANE_BROWSER ??= requireBrowser();
await buildStale();
await import('../dist/app/main.js');
