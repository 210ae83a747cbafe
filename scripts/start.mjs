// Runs the application: builds what is stale, then hands this process over to the main program.
import { enableCompileCache } from 'node:module';

import { buildStale } from './build.mjs';
import { requireBrowser } from './browser.mjs';

enableCompileCache();
process.env.ORVANE_BROWSER ??= requireBrowser();
await buildStale();
// A folder among the arguments is meant from where the user stands, not from here.
if (process.env.INIT_CWD) process.chdir(process.env.INIT_CWD);
await import('../dist/app/main.js');
