import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

import { chromium, type Page } from 'playwright-core';
import { afterEach, expect, onTestFinished } from 'vitest';

import { startModelServer } from '../peers/model-server/model-server';
import { answerAsTrialModel } from '../peers/model-server/trial-model';

const PROGRAM = join(import.meta.dirname, '../../dist/app/main.js');
/** What `npm start` runs. */
export const START_SCRIPT = join(import.meta.dirname, '../../scripts/start.mjs');

process.env['ORVANE_BROWSER'] ??= '/usr/bin/chromium';

/** Less than a test has, so that it can say what it waited for. */
const PATIENCE = 60_000;

const folders: string[] = [];
const started: ChildProcess[] = [];
const windows: Page[] = [];

afterEach(async ({ task }) => {
  const opened = windows.splice(0);
  if (task.result?.state === 'fail') {
    for (const page of opened) console.log(await whatStandsIn(page));
  }
  for (const child of started.splice(0)) {
    if (child.exitCode !== null || child.signalCode !== null) continue;
    child.kill('SIGKILL');
    await once(child, 'exit');
  }
  // A browser ends a moment after its application, and writes to its folder until then.
  for (const folder of folders.splice(0)) {
    do {
      rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
      await delay(300);
    } while (existsSync(folder));
  }
});

/** So that a failure on another machine can be understood. */
async function whatStandsIn(page: Page): Promise<string> {
  const text = await page
    .innerText('body', { timeout: 5000 })
    .catch((error: Error) => error.message);
  return `${page.url()}\n${text.replaceAll(/\s*\n\s*/g, ' · ')}`;
}

/** A folder for the data of one test, removed after it. */
export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-flow-'));
  folders.push(folder);
  return folder;
}

export interface Application {
  /** Everything that it wrote to the terminal so far. */
  output(): string;
  /** Resolves to the code that it ended with, or null after a signal. */
  readonly ended: Promise<number | null>;
  kill(signal: NodeJS.Signals): void;
  /** Nobody reads what it writes from now on. */
  closeTerminal(): void;
}

/** Starts Orvane. It ends with the test at the latest. */
export function startOrvane(
  environment: NodeJS.ProcessEnv,
  args: string[] = [],
  program = PROGRAM,
): Application {
  const child = spawn(process.execPath, [program, ...args], {
    env: { ...process.env, ...environment },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  started.push(child);
  let output = '';
  child.stdout.on('data', (text) => (output += text));
  child.stderr.on('data', (text) => (output += text));
  return {
    output: () => output,
    ended: once(child, 'exit').then(([code]) => code),
    kill: (signal) => void child.kill(signal),
    closeTerminal() {
      child.stdout.destroy();
      child.stderr.destroy();
    },
  };
}

/** Starts Orvane on a data folder, and reaches into its main window. */
export async function openMainWindow(
  dataFolder: string,
  environment: NodeJS.ProcessEnv = {},
  args: string[] = [],
): Promise<{ application: Application; page: Page }> {
  const addressFile = join(dataFolder, 'debugging-address');
  for (const file of [addressFile, join(dataFolder, 'browser/DevToolsActivePort')]) {
    rmSync(file, { force: true }); // A killed application leaves them behind.
  }
  const application = startOrvane(
    {
      ORVANE_E2E_TEST: '1',
      ORVANE_SMOKE_USER_DATA: dataFolder,
      ORVANE_E2E_DEBUG_FILE: addressFile,
      ...environment,
    },
    args,
  );
  let hasEnded = false;
  void application.ended.then(() => (hasEnded = true));
  const deadline = Date.now() + PATIENCE;
  const wait = async () => {
    if (hasEnded || Date.now() > deadline)
      throw new Error(`Orvane has not opened its window:\n${application.output()}`);
    await delay(20);
  };
  while (!existsSync(addressFile)) await wait();
  const browser = await chromium.connectOverCDP(readFileSync(addressFile, 'utf8'));
  const [context] = browser.contexts();
  for (;;) {
    // The window of a folder that Orvane was started with can be there first.
    const page = context
      ?.pages()
      .find((each) => each.url().includes('#/') && !each.url().includes('standalone'));
    if (page) {
      windows.push(page);
      await skipWelcome(page);
      return { application, page };
    }
    await wait();
  }
}

/** Otherwise the welcome of a new user would open over what a test does. */
async function skipWelcome(page: Page): Promise<void> {
  const preferences = "localStorage['orvane:tour:preferences.v1']";
  const stored = `JSON.parse(${preferences} ?? '{}')`;
  if (await page.evaluate(`${stored}.welcomeDismissed`)) return;
  // For windows that are still to open, too.
  await page
    .context()
    .addInitScript(`${preferences} = JSON.stringify({ ...${stored}, welcomeDismissed: true })`);
  const windows = page
    .context()
    .pages()
    .filter((each) => each.url().includes('#/'));
  await Promise.all(windows.map((each) => each.reload()));
}

/** Runs a command as the page would. It has to succeed. */
export async function invoke(page: Page, channel: string, payload: unknown): Promise<unknown> {
  const reply: unknown = await page.evaluate(`Promise.race([
    orvane.invoke('${channel}', ${JSON.stringify(payload)}),
    new Promise((resolve) => setTimeout(resolve, ${PATIENCE}, '${channel} has given no answer')),
  ])`);
  expect(reply).toMatchObject({ ok: true });
  return Object(reply).data;
}

/** Adds an agent with the trial model, which answers at once and always alike. */
export async function addTrialAgent(page: Page): Promise<void> {
  const server = await startModelServer({ answer: answerAsTrialModel });
  onTestFinished(() => server.stop());
  await invoke(page, 'provider:update', {
    providerName: 'OPENAI',
    baseUrl: server.baseUrls.OPENAI_COMPATIBLE,
    apiKey: 'key',
    models: ['trial'],
    modelClassifications: { trial: ['general', 'coding', 'reasoning'] },
  });
}
