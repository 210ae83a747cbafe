/*
 * Keeps the list of tabs and the shell behind each, and carries text both ways between them and
 * the main process. start() must come first: it sets the task, listens for output and exits, and
 * starts the shell of tab 1. Input leaves through run() for a command line or type() for a screen.
 * Output is matched to a tab by its terminalId, then goes to the tab's screen if it has a pty, or
 * else into its entries. Tabs are replaced and never changed in place, so a tab held across an
 * await is an old copy.
 */
import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { IPC_EVENTS } from '#shared/channels';
import type { TerminalExit, TerminalOutput } from '#shared/records/workspace';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { RunningCommands } from '../../../services/running-commands';
import { TaskStore } from '../../../services/task-store';
import { CommandHistory } from './command-history';
import { TerminalScreens } from './terminal-screens';
import {
  type TerminalEntry,
  type TerminalTab,
  exitMessage,
  newTab,
  tabTitle,
  withEntry,
} from './terminal-tab';

/** More is not taken in one message. */
const LONGEST_INPUT = 20_000;

/** The shells of a workspace, one in each tab. They end with the panel. */
@Injectable()
export class TerminalSessions {
  private readonly tasks = inject(TaskStore);
  private readonly ipc = inject(IpcClient);
  private readonly screens = inject(TerminalScreens);
  private readonly commands = inject(RunningCommands);
  private readonly owner = inject(DestroyRef);
  /**
   * Starts that are under way, by tab. A second caller waits for the same promise, so that a tab
   * doesn't get two shells.
   */
  private readonly starts = new Map<number, Promise<string | null>>();
  /** What a shell told before its tab knew its id. */
  private early: { readonly terminalId: string; readonly tell: () => void }[] = [];
  readonly history = new CommandHistory();
  private taskId = '';
  private lastEntry = 0;
  /**
   * Counts up and is never lowered, so the id of a closed tab isn't given to a new one.
   */
  private lastTab = 1;

  private readonly state = {
    tabs: signal<readonly TerminalTab[]>([newTab(1)]),
    activeId: signal(1),
  };
  readonly tabs = this.state.tabs.asReadonly();
  /**
   * Falls back to the first tab when the active id belongs to none.
   */
  readonly active = computed(
    () => this.tabs().find(({ id }) => id === this.state.activeId()) ?? this.tabs()[0],
  );
  /** Refuses all input. */
  readonly disabled = signal(false);

  start(taskId: string): void {
    this.taskId = taskId;
    this.owner.onDestroy(
      this.ipc.on(IPC_EVENTS.terminalOutput, (output) => {
        if (output?.taskId === taskId) this.onOutput(output);
      }),
    );
    this.owner.onDestroy(
      this.ipc.on(IPC_EVENTS.terminalExit, (exit) => {
        if (exit?.taskId === taskId) this.onExit(exit);
      }),
    );
    // Reads the tabs at the time of destruction, so it covers those added later. A shell still
    // starting has no id yet and is ended in createSession.
    this.owner.onDestroy(() => this.tabs().forEach((tab) => this.end(tab)));
    this.owner.onDestroy(this.commands.hold(() => this.isBusy()));
    // Comes last: without the task no shell starts, and without the listeners its first output
    // would be lost.
    void this.ensureSession(1);
  }

  add(): void {
    const tab = newTab(++this.lastTab);
    this.state.tabs.update((tabs) => [...tabs, tab]);
    this.select(tab.id);
    void this.ensureSession(tab.id);
  }

  select(id: number): void {
    this.state.activeId.set(id);
  }

  close(id: number): void {
    const tabs = this.tabs();
    const place = tabs.findIndex((tab) => tab.id === id);
    const tab = tabs[place];
    // The last tab can't be closed, so the list never becomes empty.
    if (!tab || tabs.length === 1) return;
    // Asked before the tab is taken out, because active() would then already fall back to another
    // one.
    const wasActive = this.active() === tab;
    this.end(tab);
    this.screens.forget(id);
    const left = tabs.filter((other) => other !== tab);
    this.state.tabs.set(left);
    // The left neighbour follows, or the new first tab if the first was closed. Of tabs 1, 2, 3,
    // closing 3 gives place 2 and left[1], which is tab 2.
    if (wasActive) this.select((left[place - 1] ?? left[0] ?? tab).id);
  }

  clear(): void {
    const tab = this.active();
    if (!tab) return;
    if (tab.pty) this.screens.of(tab.id)?.clear();
    else this.change(tab.id, { entries: [] });
  }

  setCommand(id: number, command: string): void {
    this.change(id, { command });
  }

  async restart(id: number): Promise<void> {
    // Without clearing the id, ensureSession would take the ended shell for a live one and return
    // it.
    this.change(id, { terminalId: null, exited: false });
    await this.ensureSession(id);
  }

  /** Runs what stands in the command line of the active tab; a shell that has ended starts anew. */
  async run(): Promise<void> {
    const tab = this.active();
    const command = tab?.command.trim();
    if (!tab || !command || this.disabled() || !this.taskId) return;
    this.history.add(command);
    if (tab.exited) this.change(tab.id, { terminalId: null, exited: false });
    const terminalId = await this.ensureSession(tab.id);
    // When the start fails, the command stays in the line and can be run again; it is in the
    // history already.
    if (!terminalId) return;
    this.setCommand(tab.id, '');
    // Looked up again, since the shell may have started during the wait and `tab` still holds the
    // old value of pty.
    const { pty } = this.find(tab.id) ?? tab;
    if (!pty) this.print(tab.id, `$ ${command}\n`, 'input');
    try {
      // A pty expects the carriage return that the Enter key sends; a shell that reads plain lines
      // expects a line feed.
      await this.tasks.terminalWrite(this.taskId, terminalId, command + (pty ? '\r' : '\n'));
    } catch (error) {
      this.print(tab.id, `${failureText(error, 'The command could not be sent.')}\n`, 'stderr');
    }
  }

  /** Sends what was typed or pasted into the screen of a tab. */
  type(id: number, text: string): void {
    const tab = this.find(id);
    if (!tab?.terminalId || tab.exited || this.disabled()) return;
    // The parts are sent in order without waiting for each other. A failed one is passed over in
    // silence, and the others still go.
    for (let from = 0; from < text.length; from += LONGEST_INPUT) {
      const part = text.slice(from, from + LONGEST_INPUT);
      this.tasks.terminalWrite(this.taskId, tab.terminalId, part).catch(() => undefined);
    }
  }

  resize(id: number, columns: number, rows: number): void {
    const tab = this.find(id);
    if (!tab?.terminalId || tab.exited) return;
    this.tasks.terminalResize(this.taskId, tab.terminalId, columns, rows).catch(() => undefined);
  }

  /** Whether a command runs in one of the tabs. */
  private async isBusy(): Promise<boolean> {
    // A tab without a live shell counts as idle, and so does one whose question fails, so a broken
    // connection doesn't hold the user back.
    const answers = this.tabs().map(({ terminalId, exited }) =>
      terminalId && !exited
        ? this.tasks.terminalBusy(this.taskId, terminalId).catch(() => false)
        : false,
    );
    return (await Promise.all(answers)).includes(true);
  }

  /** Starts the tab's shell unless it has one; null when it could not be started. */
  private async ensureSession(id: number): Promise<string | null> {
    const tab = this.find(id);
    if (!tab || tab.terminalId || !this.taskId) return tab?.terminalId ?? null;
    const start = this.starts.get(id) ?? this.createSession(id);
    this.starts.set(id, start);
    try {
      return await start;
    } finally {
      this.starts.delete(id);
      // Kept events are dropped just when no start is left, because another shell that is starting
      // may still need its own.
      if (this.starts.size === 0) this.early = [];
    }
  }

  private async createSession(id: number): Promise<string | null> {
    // Here `running` stands for a shell that is starting, not for a command at work.
    this.change(id, { running: true });
    try {
      const { terminalId, cwd, shell, pty } = await this.tasks.terminalCreate(this.taskId);
      // Closing the tab or the panel found no id to end, so the new shell has to be ended here or
      // it would go on without a tab.
      if (this.owner.destroyed || !this.find(id)) {
        // The tab was closed while its shell started.
        this.tasks.terminalKill(this.taskId, terminalId).catch(() => undefined);
        return null;
      }
      const title = tabTitle(shell, id);
      this.change(id, { terminalId, cwd, title, pty: pty === true, running: false });
      if (!pty) this.print(id, `Started ${shell} in ${cwd}\n`, 'system');
      // Must follow the change above: the events find their tab by the id, and pty decides where
      // their text goes. The start line is printed before them too.
      this.early.filter((event) => event.terminalId === terminalId).forEach(({ tell }) => tell());
      // A screen that was attached during the start, or stays from an earlier shell, could not
      // tell this shell its size, so it is sent now.
      const screen = this.screens.of(id);
      if (screen) this.resize(id, screen.columns, screen.rows);
      return terminalId;
    } catch (error) {
      // Marked as exited with no id, so the next run() tries a new start.
      this.change(id, { running: false, exited: true });
      this.print(id, `${failureText(error, 'The terminal could not be started.')}\n`, 'stderr');
      return null;
    }
  }

  private onOutput(output: TerminalOutput): void {
    const { terminalId, data, stream } = output;
    const tab = this.tabOf(terminalId, () => this.onOutput(output));
    if (tab?.pty) this.screens.write(tab.id, data);
    else if (tab && !tab.exited) this.print(tab.id, data, stream);
  }

  private onExit(exit: TerminalExit): void {
    const { terminalId, code, signal: killedBy } = exit;
    const tab = this.tabOf(terminalId, () => this.onExit(exit));
    if (!tab) return;
    const message = exitMessage(code, killedBy);
    this.change(tab.id, { running: false, exited: true });
    // The carriage returns bring the cursor back to the first column. The message is drawn faint,
    // and the style is reset after it.
    if (tab.pty) this.screens.write(tab.id, `\r\n\x1b[2m${message}\x1b[0m\r\n`);
    else this.print(tab.id, `${message} Run a command to start a new session.\n`, 'system');
  }

  /** Without a tab it may belong to a shell that is starting, and is told again. */
  private tabOf(terminalId: string, tell: () => void): TerminalTab | undefined {
    const tab = this.tabs().find((other) => other.terminalId === terminalId);
    // Kept for an unknown id while any tab is starting, since which shell it belongs to shows only
    // when the id arrives. With no start under way it is dropped.
    if (!tab && this.starts.size > 0) this.early.push({ terminalId, tell });
    return tab;
  }

  private end({ terminalId, exited }: TerminalTab): void {
    if (!terminalId || exited) return;
    this.tasks.terminalKill(this.taskId, terminalId).catch(() => undefined);
  }

  private print(id: number, text: string, stream: TerminalEntry['stream']): void {
    const entry = { id: ++this.lastEntry, text, stream };
    this.update(id, (tab) => withEntry(tab, entry));
  }

  private change(id: number, change: Partial<TerminalTab>): void {
    this.update(id, (tab) => ({ ...tab, ...change }));
  }

  private update(id: number, change: (tab: TerminalTab) => TerminalTab): void {
    // An id that is no longer there changes nothing, so answers that come after a tab was closed
    // do no harm.
    this.state.tabs.update((tabs) => tabs.map((tab) => (tab.id === id ? change(tab) : tab)));
  }

  private find(id: number): TerminalTab | undefined {
    return this.tabs().find((tab) => tab.id === id);
  }
}
