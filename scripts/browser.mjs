// Finds the browser that draws the windows, and installs Debian's Chromium where it may.
import { existsSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

import { installPackages } from './debian.mjs';

const names = [
  'google-chrome',
  'google-chrome-stable',
  'chromium',
  'chromium-browser',
  'microsoft-edge',
  'microsoft-edge-stable',
];

const macApplications = ['Google Chrome', 'Chromium', 'Microsoft Edge'];

const windowsPrograms = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Chromium\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
];

/** Full paths at which a browser may stand on this system, the preferred first. */
function candidates() {
  if (process.platform === 'darwin') {
    return ['/Applications', join(process.env.HOME ?? '', 'Applications')].flatMap((folder) =>
      macApplications.map((name) => join(folder, `${name}.app/Contents/MacOS/${name}`)),
    );
  }
  if (process.platform === 'win32') {
    const folders = ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].map(
      (key) => process.env[key],
    );
    return windowsPrograms.flatMap((program) =>
      folders.filter(Boolean).map((folder) => join(folder, program)),
    );
  }
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  return names.flatMap((name) => folders.map((folder) => join(folder, name)));
}

/**
 * Ubuntu's store closes most folders to a browser, so any other comes first. Such a browser is named
 * by its own path, by which Orvane knows where it may write.
 */
function findBrowser() {
  const found = candidates().filter((path) => existsSync(path));
  const isHere = (path) => path !== undefined && existsSync(path);
  return found.find((path) => !storeProgram(path)) ?? found.map(storeProgram).find(isHere);
}

/** What a path leads to in that store, if it does. */
function storeProgram(path) {
  if (process.platform !== 'linux') return undefined;
  const program = realpathSync(path);
  if (program.endsWith('/bin/snap')) return path;
  // A script of the system may do nothing but call it.
  const isScript = statSync(program).size < 10_000;
  return isScript ? /\/snap\/bin\/[\w-]+/.exec(readFileSync(program, 'utf8'))?.[0] : undefined;
}

/** The path of the browser, if there is one or can be one. */
export function findOrInstallBrowser() {
  const found = findBrowser();
  if (found) return found;
  installPackages('chromium');
  return findBrowser();
}

/** The path of the browser; ends the program with one sentence when there is none. */
export function requireBrowser() {
  const browser = findOrInstallBrowser();
  if (browser) return browser;
  console.error('Install Chrome, Chromium or Edge and start again.');
  process.exit(1);
}
