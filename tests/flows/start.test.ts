/*
 * Starts the application as a process of its own and judges it by exit code, output and files. The
 * first tests use the smoke mode or a window that the test controls; the later ones need a display
 * server, which is started for each of them, and are skipped where the programs for it are
 * missing. The helper at the end starts that display and returns the environment that ties the
 * application to it and to a temporary home.
 */
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

import { expect, it, onTestFinished, vi } from 'vitest';

import { openMainWindow, START_SCRIPT, startOrvane, temporaryFolder } from './application.fixture';

/**
 * Both variables belong together: one asks for the smoke run, the other names the folder in which
 * it creates its profile.
 */
const smoke = (dataFolder: string) =>
  startOrvane({ ORVANE_SMOKE_TEST: '1', ORVANE_SMOKE_USER_DATA: dataFolder });

it('creates a whole profile, opens its window, and says so', async () => {
  const folder = temporaryFolder();
  const { ended, output } = smoke(folder);
  // The output goes along as the message, so a wrong exit code shows what the process said.
  expect(await ended, output()).toBe(0);
  expect(output()).toContain('[orvane-smoke] READY');

  const database = new DatabaseSync(join(folder, 'data/orvane.db'), { readOnly: true });
  // The condition becomes part of the statement as it is, with the table in front, which is fine
  // for the fixed texts below.
  const count = (condition: string) =>
    database.prepare(`SELECT count(*) AS found FROM ${condition}`).get()?.['found'];
  expect(count("sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'")).toBeGreaterThan(
    40,
  );
  expect(count("sqlite_schema WHERE type = 'index' AND name LIKE 'idx_%'")).toBeGreaterThan(40);
  expect(count("settings WHERE key LIKE 'migration.%'")).toBeGreaterThan(0);
  database.close();
});

it('starts afresh beside a copy of a file that is no database', async () => {
  const data = join(temporaryFolder(), 'data');
  mkdirSync(data);
  // Makes 20,000 bytes, 20 in each of 1,000 repeats, so the file is neither empty nor short but
  // lacks the header of a database.
  writeFileSync(join(data, 'orvane.db'), 'This is no database.'.repeat(1000));
  const { ended, output } = smoke(join(data, '..'));
  expect(await ended, output()).toBe(0);
  // Exactly one copy: the old content is set aside once, and the new database takes its place.
  expect(readdirSync(data).filter((name) => name.includes('.corrupt-'))).toHaveLength(1);
});

it('ends as a failure when the browser does not start', async () => {
  const { ended, output } = startOrvane({
    ORVANE_SMOKE_TEST: '1',
    ORVANE_SMOKE_USER_DATA: temporaryFolder(),
    ORVANE_BROWSER: '/missing/browser',
  });
  expect(await ended, output()).toBe(1);
  expect(output()).toContain('The browser could not open the main window.');
});

it('keeps what was stored when it is killed, and asks before it quits', async () => {
  const folder = temporaryFolder();
  const killed = await openMainWindow(folder);
  await killed.page.evaluate("orvane.invoke('settings:update', { theme: 'orvane-royal' })");
  // This signal cannot be caught, so nothing can be stored on the way out. The theme must have
  // been on disk when the call above was answered.
  killed.application.kill('SIGKILL');
  await killed.application.ended;

  const { application, page } = await openMainWindow(folder, { ORVANE_E2E_QUIT_PROMPT: '1' });
  expect(await page.evaluate("orvane.invoke('settings:get')")).toMatchObject({
    data: { theme: 'orvane-royal' },
  });
  // Listens before it asks for the window to close, or the event could pass unheard. The answer
  // has to carry the id from this event.
  const id = await page.evaluate(`new Promise((resolve) => {
    orvane.on('event:quit-requested', ({ payload }) => resolve(payload.id));
    orvane.invoke('window:close');
  })`);
  // With void the page returns nothing to wait for, because the window may be gone before an
  // answer comes.
  await page.evaluate(
    `void orvane.invoke('quit:respond', { id: ${JSON.stringify(id)}, quit: true })`,
  );
  expect(await application.ended, application.output()).toBe(0);
});

/**
 * A program that is missing is reported in error and not thrown. An exit code other than zero
 * leaves error undefined, so this asks only whether the program can be started.
 */
const hasDisplayServer = spawnSync('Xvfb', ['-help']).error === undefined;

it.skipIf(!hasDisplayServer)('gives an open Orvane the folder, and leaves its files', async () => {
  const home = temporaryFolder();
  const site = join(home, 'site');
  mkdirSync(site);
  const environment = await openDesktop(home);

  const first = startOrvane(environment, [], START_SCRIPT);
  await vi.waitFor(() => expect(first.output()).toContain('Orvane started'));
  // An update has come since.
  const source = join(import.meta.dirname, '../../src/main/new-in-update.txt');
  // The file lies in the real source folder, so it is removed even when an expectation below
  // fails.
  onTestFinished(() => rmSync(source));
  writeFileSync(source, '');
  // As npm starts it: in the folder of the project, with that of the user in a variable.
  const second = startOrvane({ ...environment, INIT_CWD: home }, ['site'], START_SCRIPT);
  expect(await second.ended, second.output()).toBe(0);
  // Compared as a whole, so the second start may print nothing else. It hands over its folder and
  // ends with success, while the first one opens the project.
  expect(second.output()).toBe('Orvane is open already. The update comes with its next start.\n');
  await vi.waitFor(() => expect(first.output()).toContain('Standalone Project Opened'));
  // Whoever could write there would run programs as this user.
  expect((statSync(join(home, 'cache/orvane')).mode & 0o777).toString(8)).toBe('700');
});

it.skipIf(!hasDisplayServer)('goes on without the terminal that it was started from', async () => {
  const home = temporaryFolder();
  const first = startOrvane(await openDesktop(home));
  // Some output must have come first: it proves that the process is up and was writing to the
  // terminal that is closed next.
  await vi.waitFor(() => expect(first.output()).not.toBe(''));
  first.closeTerminal();
  // Reads all logs anew at each call. While the folder does not exist this throws, which the
  // waiting below takes as a reason to try again.
  const log = () =>
    readdirSync(join(home, 'Orvane/logs'))
      .map((name) => readFileSync(join(home, 'Orvane/logs', name), 'utf8'))
      .join();
  await vi.waitFor(() => expect(log()).toContain('Orvane started'));
  first.kill('SIGTERM');
  expect(await first.ended).toBe(0);
});

const canMeasure = spawnSync('xwininfo', ['-version']).error === undefined;

it.skipIf(!hasDisplayServer || !canMeasure)(
  'keeps its window on a screen without a window manager',
  async () => {
    const environment = await openDesktop(temporaryFolder());
    const env = { ...process.env, ...environment };
    startOrvane(environment);
    // Picks the number behind each label, so "Width: 1280" gives 1280. The order is left, top,
    // width, height. A label that is not found gives NaN, which equals no expected size.
    const measure = (...of: string[]) => {
      const text = execFileSync('xwininfo', of, { env, encoding: 'utf8', stdio: 'pipe' });
      return ['Absolute upper-left X', 'Absolute upper-left Y', 'Width', 'Height'].map((name) =>
        Number(text.split(`${name}:`)[1]?.split('\n')[0]),
      );
    };
    // The display is 1280 by 800, so the window is expected at 0, 0 with 1279 by 799.
    const [, , width = 0, height = 0] = measure('-root');
    // The browser leaves a pixel free, so that nobody takes the window for a whole screen.
    const whole = [0, 0, width - 1, height - 1];
    // Until a window of this name exists the program fails and throws, so this waits for the
    // window as well as for its size.
    await vi.waitFor(() => expect(measure('-name', 'Home')).toEqual(whole));
  },
);

it.skipIf(!hasDisplayServer)('says on the screen why it cannot start', async () => {
  const home = temporaryFolder();
  const programs = join(home, 'programs');
  const shown = join(home, 'shown');
  mkdirSync(programs);
  // Takes the place of the dialog program and writes its arguments to a file, where the test can
  // read what the user would have seen.
  writeFileSync(join(programs, 'zenity'), `#!/bin/sh\necho "$@" > '${shown}'\n`, { mode: 0o755 });
  const environment = await openDesktop(home);
  const { ended, output } = startOrvane({
    ...environment,
    PATH: `${programs}:${process.env['PATH']}`,
    ORVANE_BROWSER: '/bin/false',
  });
  expect(await ended, output()).toBe(1);
  // No line may look like an entry of a stack trace, that is, spaces followed by "at".
  expect(output()).not.toMatch(/^ +at /m);
  expect(readFileSync(shown, 'utf8')).toContain('/bin/false has ended.');
});

const hasDesktop = ['openbox', 'wmctrl'].every(
  (program) => spawnSync(program, ['--version']).error === undefined,
);

it.skipIf(!hasDisplayServer || !hasDesktop)(
  'asks whether to quit when the user closes a window that hangs',
  async () => {
    const home = temporaryFolder();
    const environment = await openDesktop(home);
    const env = { ...process.env, ...environment };
    spawn('openbox', { env, stdio: 'ignore' }); // It ends with the display.
    const { output } = startOrvane(environment);
    const list = () => execFileSync('wmctrl', ['-l'], { env, encoding: 'utf8' });
    await vi.waitFor(() => expect(output()).toContain('Orvane started'));
    await vi.waitFor(() => expect(list()).toMatch(/ Orvane$/m));

    // Keeps only the page processes whose command line names this home, so that other browsers on
    // the machine are left alone. Each line begins with the process number, which parseInt reads
    // up to the first space.
    const pages = execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' })
      .split('\n')
      .filter((line) => line.includes('--type=renderer') && line.includes(home))
      .map((line) => String(Number.parseInt(line, 10)));
    const signal = (name: string) => void spawnSync('kill', [name, ...pages]);
    // Set up before the processes are halted. A halted process does not act on a gentler signal,
    // but this one ends it all the same.
    onTestFinished(() => signal('-KILL'));
    signal('-STOP');
    await vi.waitFor(() => expect(output()).toContain('window became unresponsive'));
    // Asks the window manager to close the window, as a click on its button would. The page cannot
    // answer, so the question has to come from the system.
    execFileSync('wmctrl', ['-c', 'Orvane'], { env });
    await vi.waitFor(() => expect(output()).toContain('with the system dialog'));
  },
);

/** Starts a display that nobody sees, for a user whose files are all in one folder. */
async function openDesktop(home: string): Promise<NodeJS.ProcessEnv> {
  // The server chooses a free display number itself and writes it to its standard output, which is
  // why that one is a pipe.
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1280x800x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  onTestFinished(() => void server.kill());
  // The number arrives when the display can be used, so waiting for it also keeps the application
  // from starting too early. An output of "5" and a line break becomes ":5".
  const [number] = await once(server.stdout, 'data');
  return {
    DISPLAY: `:${String(number).trim()}`,
    HOME: home,
    XDG_CONFIG_HOME: home,
    XDG_CACHE_HOME: join(home, 'cache'),
  };
}
