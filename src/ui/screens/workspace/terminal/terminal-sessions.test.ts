/*
 * Runs TerminalSessions against a fake bridge that names shells TR1, TR2 and so on, and checks
 * what reaches the bridge, the screens and the entries of the tabs. The variable pty, read when a
 * shell is created, chooses between a shell with a screen and one run line by line. Each shell
 * writes once before its id is returned, so the tests also cover output that comes too early. Two
 * tests at the end need no bridge: one for titles and exit messages, one for OutputQueue.
 */
import { TestBed } from '@angular/core/testing';

import { IPC, IPC_EVENTS } from '#shared/channels';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { RunningCommands } from '../../../services/running-commands';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { OutputQueue } from './output-queue';
import { TerminalScreens } from './terminal-screens';
import { TerminalSessions } from './terminal-sessions';
import { exitMessage, tabTitle } from './terminal-tab';

describe('TerminalSessions', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let started: number;
  let pty: boolean;

  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.accept(IPC.terminal.write);
    started = 0;
    pty = true;
    // The output is told after the call has begun but before it resolves, when no tab has the id
    // yet. It shows up just because the sessions keep such events and tell them again.
    bridge.answer(IPC.terminal.create, async () => {
      const terminalId = `TR${++started}`;
      await Promise.resolve();
      // A quick shell writes before the window knows its id.
      write(terminalId, 'early ');
      return { terminalId, cwd: '/work', shell: '/bin/bash', pty };
    });
  });
  afterEach(() => bridge.remove());

  const write = (terminalId: string, data: string) =>
    bridge.tell(IPC_EVENTS.terminalOutput, { taskId: 'T1', terminalId, data, stream: 'stdout' });
  const exit = (terminalId: string) =>
    bridge.tell(IPC_EVENTS.terminalExit, { taskId: 'T1', terminalId, code: 0, signal: null });

  // Waits until tab 1 has TR1, since start() doesn't wait for its shell. What a test sets in pty
  // must therefore be set before this call.
  async function open() {
    TestBed.configureTestingModule({ providers: [TerminalScreens, TerminalSessions] });
    const sessions = TestBed.inject(TerminalSessions);
    sessions.start('T1');
    await vi.waitFor(() => expect(sessions.active()?.terminalId).toBe('TR1'));
    return sessions;
  }

  // Attaches a bare target to tab 1 and returns a reader of the text so far. Unlike the real
  // screen it reports no size of its own, so a resize message can come just from the sessions.
  function screen() {
    let text = '';
    const target = {
      columns: 90,
      rows: 20,
      write: (data: string) => void (text += data),
      clear: () => void (text = ''),
      fit: () => undefined,
      focus: () => undefined,
    };
    TestBed.inject(TerminalScreens).attach(1, target);
    return () => text;
  }

  it('lets nobody leave unasked while a command runs', async () => {
    let isBusy = false;
    bridge.answer(IPC.terminal.busy, () => isBusy);
    await open();
    const question = vi.spyOn(TestBed.inject(ConfirmService), 'confirm').mockResolvedValue(false);
    const commands = TestBed.inject(RunningCommands);
    expect(await commands.mayLeave()).toBe(true);
    isBusy = true;
    // Two requests at the same time share one question, and both get its answer.
    expect(await Promise.all([commands.mayLeave(), commands.mayLeave()])).toEqual([false, false]);
    expect(question).toHaveBeenCalledTimes(1);
    // The bridge would still answer busy, but a shell that has ended isn't asked.
    exit('TR1');
    expect(await commands.mayLeave()).toBe(true);
  });

  it('shows all that a shell wrote before its screen was there, in order', async () => {
    await open();
    write('TR1', 'one ');
    const text = screen();
    write('TR1', 'two');
    // No tab has TR9 and no shell is starting, so this is dropped, not kept for later.
    write('TR9', 'of another window');
    expect(text()).toBe('early one two');
  });

  it('sends a long paste in parts, and nothing to a shell that has ended', async () => {
    const sessions = await open();
    sessions.type(1, 'x'.repeat(45_000));
    const sent = bridge.payloadsOf(IPC.terminal.write).map((each) => Object(each).data.length);
    // 45,000 characters go out as two full parts of 20,000 and a rest of 5,000.
    expect(sent).toEqual([20_000, 20_000, 5_000]);
    exit('TR1');
    sessions.type(1, 'x');
    expect(bridge.payloadsOf(IPC.terminal.write)).toHaveLength(3);
  });

  it('gives a new shell the size of the screen that it takes over', async () => {
    const sessions = await open();
    const text = screen();
    // The exit message goes to the screen, which stays attached to the tab. The restart then finds
    // it there and sends its 90 by 20 to TR2.
    exit('TR1');
    expect(text()).toContain('Terminal exited with code 0.');
    await sessions.restart(1);
    expect(bridge.payloadsOf(IPC.terminal.resize)).toEqual([
      { id: 'T1', terminalId: 'TR2', cols: 90, rows: 20 },
    ]);
  });

  it('runs commands line by line where there is no screen', async () => {
    pty = false;
    const sessions = await open();
    // With TR1 ended, run() has to start TR2 first. The command goes to the new shell, trimmed and
    // with a line feed.
    exit('TR1');
    sessions.setCommand(1, ' npm test ');
    await sessions.run();
    expect(bridge.payloadsOf(IPC.terminal.write)).toEqual([
      { id: 'T1', terminalId: 'TR2', data: 'npm test\n' },
    ]);
    // The entries outlive the shell, so both starts stand in one list. The early output follows
    // the line that tells of the start, although it arrived before it.
    expect(sessions.active()?.entries.map(({ text }) => text)).toEqual([
      'Started /bin/bash in /work\n',
      'early ',
      'Terminal exited with code 0. Run a command to start a new session.\n',
      'Started /bin/bash in /work\n',
      'early ',
      '$ npm test\n',
    ]);
    const { history } = sessions;
    // The first call keeps 'typed' and shows the single command. The second stays at the oldest
    // one and ignores its argument, so going forward past the end gives 'typed' back.
    expect([history.older('typed'), history.older(''), history.newer()]).toEqual([
      'npm test',
      'npm test',
      'typed',
    ]);
  });

  it('turns to the tab before the one that is closed, and ends every shell', async () => {
    const sessions = await open();
    sessions.add();
    sessions.add();
    await vi.waitFor(() => expect(sessions.tabs().at(-1)?.terminalId).toBe('TR3'));
    expect(sessions.tabs().map(({ title }) => title)).toEqual(['bash', 'bash 2', 'bash 3']);
    sessions.close(3);
    // Closing the active third tab selects its left neighbour.
    expect(sessions.active()?.id).toBe(2);
    // Destroying the injector ends the shells that are left, in the order of their tabs. TR3 isn't
    // ended twice, as its tab is gone.
    TestBed.resetTestingModule();
    const ended = bridge.payloadsOf(IPC.terminal.kill).map((each) => Object(each).terminalId);
    expect(ended).toEqual(['TR3', 'TR1', 'TR2']);
  });
});

it('names tabs after their shell, and tells how a shell ended', () => {
  // The folder and the ending go, whatever the case of the ending; without a shell's name the
  // title falls back to a numbered one.
  expect([tabTitle('C:\\Windows\\cmd.EXE', 1), tabTitle('', 2)]).toEqual(['cmd', 'terminal 2']);
  expect(exitMessage(null, null)).toBe('Terminal exited.');
  expect(exitMessage(null, 'SIGTERM')).toBe('Terminal exited (SIGTERM).');
});

it('shows the end of a flood that is faster than the screen', () => {
  const drawn: string[] = [];
  const waiting: (() => void)[] = [];
  const queue = new OutputQueue((text, done) => {
    drawn.push(text);
    waiting.push(done);
  });
  queue.write('first');
  // 'first' is being drawn, so 20 pieces of 500,000 wait. The oldest are dropped until 8 are left,
  // which makes 4,000,000 characters ending in '9'.
  for (let count = 0; count < 20; count++) queue.write(String(count % 10).repeat(500_000));
  waiting.shift()?.();
  expect([drawn[0], drawn[1]?.length, drawn[1]?.at(-1)]).toEqual(['first', 4_000_000, '9']);
});
