// Runs the application: installs and builds what is stale, then hands this process over to the main
// program. An Orvane that is open gets the launch instead, and keeps the files that it runs on.
import * as modules from 'node:module';
import { delimiter, join, resolve } from 'node:path';

import { findOrInstallBrowser } from './browser.mjs';
import { buildStale, staleTargets } from './build.mjs';
import { handOver } from './open-instance.mjs';
import { privateCacheFolder } from './private-folder.mjs';

// A folder among the arguments is meant from where the user stands, and may be a mere name.
if (process.env.INIT_CWD) process.chdir(process.env.INIT_CWD);
const isFolder = (argument) => !argument.startsWith('-') && !argument.includes('://');
// Windows takes the end of "C:\" for a quote that belongs to the name.
const folderIn = (argument) => resolve(argument.replace(/^([a-z]:)"$/i, '$1\\'));
process.argv = process.argv.map((argument, position) =>
  position > 1 && isFolder(argument) ? folderIn(argument) : argument,
);

if (await handOver()) {
  if (staleTargets().length > 0) {
    console.log('Orvane is open already. The update comes with its next start.');
  }
  process.exit();
}
await import('./setup.mjs');

const cache = privateCacheFolder();
if (cache) modules.enableCompileCache(join(cache, 'compiled-code'));
// Without a browser, the application says itself what is missing: nobody may see this terminal.
process.env.ORVANE_BROWSER ||= findOrInstallBrowser() ?? '';
await buildStale().catch(({ message }) => {
  console.error(message);
  process.exit(1);
});

// npm puts Orvane's own tools before those of the machine, and the user's projects would use them.
const isOfNpm = (folder) => /node_modules[\\/]\.bin$|node-gyp-bin$/.test(folder);
const folders = (process.env.PATH ?? '').split(delimiter);
process.env.PATH = folders.filter((folder) => !isOfNpm(folder)).join(delimiter);
await import('../dist/app/main.js');
