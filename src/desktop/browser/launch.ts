import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { Readable, Writable } from 'node:stream';

import { killProcessTreesNow } from '#node/processes/end-process-trees';
import { APP_DOMAIN } from '#shared/page-address';

import { createDebuggingPipe, type DebuggingPipe } from './debugging-pipe';
import { prepareProfile } from './profile';

export interface LaunchOptions {
  /** Chrome, Chromium or Edge. */
  readonly program: string;
  /** Holds what the browser remembers, apart from the user's own browsing. */
  readonly dataFolder: string;
  /** Where pages come from: every address of the application leads to this port. */
  readonly port: number;
  /** What the first window shows. */
  readonly address: string;
  /** Draws nothing on the screen. */
  readonly headless: boolean;
  /** Lets test programs drive the browser as well, through a port that it writes to its data folder. */
  readonly debuggingPort: boolean;
}

export interface RunningBrowser extends DebuggingPipe {
  /** Resolves when the browser has ended, with what it said last. */
  readonly ended: Promise<string>;
  /** Ends one that does not answer, with all its processes. */
  kill(): void;
}

/** Nobody listens there. */
const NOWHERE = 'http://localhost:9/';

const FLAGS = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  // The application itself decides what reaches the network.
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-sync',
  '--no-pings',
  // The flags above leave some calls to the browser's maker: for accounts, parts, hints and the time.
  `--gaia-url=${NOWHERE}`,
  `--component-updater=url-source=${NOWHERE}`,
  '--disable-features=NetworkTimeServiceQuerying,OptimizationHints',
  // Nothing secret is stored here, so nobody has to unlock a keyring for it.
  '--password-store=basic',
  '--use-mock-keychain',
  // Windows come back through the application, never by themselves.
  '--hide-crash-restore-bubble',
  // Of a damaged folder it makes the best by itself.
  '--noerrdialogs',
  '--disable-pinch',
  // A pattern from somebody's form never holds up a window: the search goes on in linear time.
  '--js-flags=--enable-experimental-regexp-engine-on-excessive-backtracks',
  '--class=Orvane',
];

export function launchBrowser(options: LaunchOptions): RunningBrowser {
  prepareProfile(options.dataFolder, options.address);
  const flags = [
    ...FLAGS,
    ...windowFlags(options, options.address),
    `--host-resolver-rules=${resolverRules(options.port)}`,
    ...(options.headless ? ['--headless'] : []),
    ...(options.debuggingPort ? ['--remote-debugging-port=0'] : []),
  ];
  const child = spawn(options.program, flags, {
    env: browserEnv(),
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // In a group of its own, so that Ctrl+C in a terminal lets the application end in order.
    detached: true,
  });
  const [, , errors, toBrowser, fromBrowser] = child.stdio;
  let lastWords = '';
  errors?.on('data', (text: Buffer) => (lastWords = text.toString().trim() || lastWords));
  const ended = once(child, 'exit').then(
    () => lastWords,
    (reason: Error) => reason.message,
  );
  return {
    ...createDebuggingPipe(writable(toBrowser), readable(fromBrowser)),
    ended,
    kill: () => child.pid && killProcessTreesNow([{ pid: child.pid, group: true }]),
  };
}

/** Lets the running browser open another window, also when none of its pages answers. */
export function openAnotherWindow(options: LaunchOptions): void {
  // An address of its own, because the browser remembers that of the first window as maximised.
  const flags = windowFlags(options, new URL('another', options.address).href);
  // The new process hands its task to the running one and ends.
  spawn(options.program, flags, { env: browserEnv(), stdio: 'ignore' }).on('error', () => {});
}

/**
 * Leads every port of the application's names to ours. The browser sends our cookie to all of them,
 * and any user of this machine can listen on some.
 */
const resolverRules = (port: number): string =>
  [APP_DOMAIN, `*.${APP_DOMAIN}`].map((name) => `MAP ${name} 127.0.0.1:${port}`).join();

const windowFlags = ({ dataFolder }: LaunchOptions, address: string): string[] => [
  `--user-data-dir=${dataFolder}`,
  `--app=${address}`,
  // Keeps it from complaining in the window about flags that it supports for tests alone.
  '--test-type',
  // Under Windows, Edge and a browser with an administrator's rights would start themselves anew, and
  // the new process would not hold the pipe.
  '--edge-skip-compat-layer-relaunch',
  '--do-not-de-elevate',
  // Chromium refuses its sandbox to root.
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
];

/**
 * Where the system names no UTF-8, as for a service or over SSH, the browser cannot work in a folder
 * with letters beyond ASCII: what stores the data of pages crashes again and again.
 */
function browserEnv(): NodeJS.ProcessEnv {
  const { LC_ALL, LC_CTYPE, LANG } = process.env;
  const isUtf8 = /utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || '');
  return process.platform !== 'linux' || isUtf8
    ? process.env
    : { ...process.env, LC_ALL: 'C.UTF-8' };
}

// The types of Node do not know which way a further pipe of a child process goes.
function writable(stream: unknown): Writable {
  if (stream instanceof Writable) return stream;
  throw new Error('The browser could not be started.');
}

function readable(stream: unknown): Readable {
  if (stream instanceof Readable) return stream;
  throw new Error('The browser could not be started.');
}
