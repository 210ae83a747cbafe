/*
 * Runs the terminal service against a real bash in a temporary folder, first with pseudo-terminals
 * and then with their module failing to load, so that both ways of running a shell meet the same
 * tests. Lines are typed in through the service, and what comes back arrives over the event bus in
 * `events` and `output`. The tests share these two, poll them, and start with both emptied. The
 * modules are loaded anew for each of the two rounds, because the service remembers whether
 * pseudo-terminals could be loaded.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';

import { IPC_EVENTS } from '#shared/channels';

import type { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import type { terminalService } from './terminal-service';

const folder = mkdtempSync(join(tmpdir(), 'orvane-terminal-'));
// Vitest lifts this call above the imports. That works because `folder` is read only when the
// inner function is called, long after it was set.
vi.mock('../../tasks/task-workspace', () => ({ effectiveWorkspaceDir: () => folder }));
process.env['ORVANE_TERMINAL_SHELL'] = '/bin/bash';
// Without the settings of whoever runs the tests.
process.env['HOME'] = folder;

/**
 * Stream names and exits in the order of their arrival, so an exit in last place shows that no
 * output came after it.
 */
const events: string[] = [];
let output = '';
beforeEach(() => {
  events.length = 0;
  output = '';
});
afterAll(() => rmSync(folder, { recursive: true }));

describe.each([true, false])('a terminal with a screen of its own: %s', (pty) => {
  let terminals: typeof terminalService;
  let install: typeof installDesktop;
  beforeAll(async () => {
    // Whether there are pseudo-terminals is found out once.
    vi.resetModules();
    // This mock stays registered for later imports, so the round without pseudo-terminals has to
    // come second.
    if (!pty) {
      vi.doMock('@lydell/node-pty', () => {
        throw new Error('None here.');
      });
    }
    ({ terminalService: terminals } = await import('./terminal-service'));
    ({ installDesktop: install } = await import('../../../desktop/desktop'));
    // Imported after the reset like the service: an event bus loaded earlier would be another
    // instance and hear nothing.
    const { eventBus } = await import('../../core/event-bus');
    eventBus.on(IPC_EVENTS.terminalOutput, ({ payload }) => {
      events.push(payload.stream);
      output += payload.data;
    });
    eventBus.on(IPC_EVENTS.terminalExit, ({ payload }) => {
      events.push(`exit ${payload.code} ${payload.signal}`);
    });
  });

  async function open() {
    const terminal = await terminals.create('TK1');
    expect(terminal).toMatchObject({ cwd: folder, shell: '/bin/bash', pty });
    const type = (line: string) => terminals.write('TK1', terminal.terminalId, `${line}\n`);
    return { ...terminal, type };
  }
  /** What a command wrote, without the command itself, which the terminal repeats. */
  const answer = (name: string) =>
    vi.waitFor(() => {
      // In the repeated command a `$` follows the equals sign, as in `sum=$((40 + 2))`, so only
      // the printed `sum=42` matches.
      const found = new RegExp(`${name}=([^$\\s]+)`).exec(output)?.[1];
      expect(found).toBeDefined();
      return found;
    });

  it('takes input, and tells everything before the end', async () => {
    const { type, terminalId } = await open();
    expect(() => terminals.write('TK2', terminalId, 'x')).toThrow(
      'Terminal session is not available.',
    );
    type('cd /; echo "sum=$((40 + 2))"');
    expect(await answer('sum')).toBe('42');
    expect(await terminals.isBusy('TK1', terminalId)).toBe(false);
    type('sleep 60 &');
    await vi.waitFor(async () => expect(await terminals.isBusy('TK1', terminalId)).toBe(true));
    // About 589,000 characters with the exit right behind them: the tail may still be waiting in
    // the batch when the shell ends, and has to be flushed before the exit is told.
    type('seq 100000; exit 3');
    await vi.waitFor(() => expect(events.at(-1)).toBe('exit 3 null'));
    expect(output).toMatch(/\b99999\r?\n100000\r?\n/);
    expect(terminals.count()).toBe(0);
    expect(() => type('more')).toThrow('Terminal session is not available.');
  });

  it('ends with all that it started', async () => {
    const { type, terminalId } = await open();
    type('sleep 999 & echo "pid=$!"');
    const pid = Number(await answer('pid'));
    expect(terminals.folders()).toEqual([folder]);
    // The session is forgotten at once, so the count is 0 before the shell has ended; its exit
    // event still follows.
    terminals.kill('TK1', terminalId);
    expect(terminals.count()).toBe(0);
    // Signal 0 only asks whether the process exists, and ESRCH says that it is gone.
    await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'));
    await vi.waitFor(() => expect(events.at(-1)).toMatch(/^exit/));
  });

  it('leaves no job behind when its shell has ended', async () => {
    const { type } = await open();
    // `nohup` makes the job ignore the hangup that `endShell` passes as its signal, so its end may
    // take longer than the second that `waitFor` allows by default.
    type('nohup sleep 999 > /dev/null 2>&1 & echo "job=$!"');
    const pid = Number(await answer('job'));
    type('exit');
    await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'), 30_000);
  });

  it('has the size that it was given', async () => {
    const { type, terminalId } = await open();
    // `tr` turns everything but digits and line ends into x: "30 100" becomes 30x100, while the
    // error of `stty` on plain pipes begins with a letter and so with x.
    type('echo "size=$(stty size 2>&1 | tr -c "0-9\\n" x)"');
    expect(await answer('size')).toMatch(pty ? /^30x100/ : /^x/);
    // Otherwise `answer` would find the first size again.
    output = '';
    // The service rounds 120.9 down to 120. `stty` names the rows first, hence 40x120.
    terminals.resize('TK1', terminalId, 120.9, 40);
    type('echo "size=$(stty size 2>&1 | tr -c "0-9\\n" x)"');
    expect(await answer('size')).toMatch(pty ? /^40x120/ : /^x/);
    terminals.disposeAll();
  });

  it('makes a program wait for windows that cannot keep up', async () => {
    const desktop = createFakeDesktop();
    install(desktop);
    const window = desktop.windows.create({
      width: 1,
      height: 1,
      title: '',
      background: '',
      bridge: true,
    });
    const { type } = await open();
    type('yes');
    await vi.waitFor(() => expect(output).toMatch(/y\r?\ny/));
    // Far above the limit of 1,000,000, so the next flush pauses the shell and looks again every 5
    // ms.
    window.backlog = 1e9;
    // What was on its way still comes.
    const length = await vi.waitFor(async () => {
      // Output is sent every 50 ms, so 300 ms without growth means that `yes` is held up.
      const before = output.length;
      await new Promise((resolve) => setTimeout(resolve, 300));
      expect(output.length).toBe(before);
      return before;
    });
    window.backlog = 0;
    await vi.waitFor(() => expect(output.length).toBeGreaterThan(length));
    terminals.disposeAll();
    install(undefined);
    await vi.waitFor(() => expect(events.at(-1)).toMatch(/^exit/));
  });
});
