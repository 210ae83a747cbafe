// Runs the application: builds what is stale, then hands this process over to the main program.
import { enableCompileCache } from 'node:module';
import { delimiter, join, resolve } from 'node:path';

import { findOrInstallBrowser } from './browser.mjs';
import { buildStale } from './build.mjs';
import { privateCacheFolder } from './private-folder.mjs';

const cache = privateCacheFolder();
if (cache) enableCompileCache(join(cache, 'compiled-code'));
// Without a browser, the application says itself what is missing: nobody may see this terminal.
process.env.ORVANE_BROWSER ||= findOrInstallBrowser() ?? '';
await buildStale().catch(({ message }) => {
  console.error(message);
  process.exit(1);
});

// A folder among the arguments is meant from where the user stands, and may be a mere name.
if (process.env.INIT_CWD) process.chdir(process.env.INIT_CWD);
const isFolder = (argument) => !argument.startsWith('-') && !argument.includes('://');
process.argv = process.argv.map((argument, position) =>
  position > 1 && isFolder(argument) ? resolve(argument) : argument,
);
// npm puts Orvane's own tools before those of the machine, and the user's projects would use them.
const isOfNpm = (folder) => /node_modules[\\/]\.bin$|node-gyp-bin$/.test(folder);
const folders = (process.env.PATH ?? '').split(delimiter);
process.env.PATH = folders.filter((folder) => !isOfNpm(folder)).join(delimiter);
await import('../dist/app/main.js');
