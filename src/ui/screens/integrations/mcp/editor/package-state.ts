/*
 * Follows the command typed for a local server and keeps what is known of the npm package behind
 * it. A changed command clears the old answer and, after a pause, asks for the status over IPC.
 * Installing and uninstalling rely on that status for the package name, ask the user first and
 * read the status again afterwards. Replies can arrive after the command has changed, so the reads
 * check that they are the latest, and an action compares the command it started with.
 */
import { DestroyRef, Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { McpPackageStatus } from '#shared/records/mcp-server';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { LatestRequest } from '../../../../services/latest-request';

/** How long the user has to pause before the command is looked at. */
const PAUSE_MS = 400;

/**
 * Also the value of the running signal, so a reader can tell which of the two is under way.
 */
type Action = 'install' | 'uninstall';

/** The npm package that a local server runs: whether it is here, installing and removing it. */
@Injectable()
export class PackageState {
  private readonly ipc = inject(IpcClient);
  private readonly confirmations = inject(ConfirmService);
  private readonly request = new LatestRequest();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private command = '';

  /** Absent until it is known. Of a command that runs no package there is nothing to say. */
  readonly status = signal<McpPackageStatus | undefined>(undefined);
  readonly checking = signal(false);
  readonly running = signal<Action | undefined>(undefined);
  readonly outcome = signal<{ readonly ok: boolean; readonly text: string } | undefined>(undefined);

  constructor() {
    // A pending timer would otherwise fire after the editor is gone and send a request nobody
    // waits for.
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
  }

  /** What was known of the command before says nothing about this one. */
  follow(command: string, pause = PAUSE_MS): void {
    // Compares without surrounding blanks, so typing a space at the end neither clears the status
    // nor asks again. The stored command starts out empty, which makes a first call with an empty
    // text do nothing.
    if (command.trim() === this.command) return;
    this.command = command.trim();
    // Begun without a request of its own: this outdates a read still under way, whose answer would
    // be about the previous command.
    this.request.begin();
    this.status.set(undefined);
    this.outcome.set(undefined);
    // Set before the pause and not when the read starts, so the time in between already counts as
    // checking. An emptied command turns it off, as no read will follow to do so.
    this.checking.set(this.command !== '');
    // Restarts the wait on each change. Three edits 100 ms apart lead to one read, 400 ms after
    // the last.
    clearTimeout(this.timer);
    if (this.command) this.timer = setTimeout(() => void this.read(), pause);
  }

  async install(): Promise<void> {
    const { packageName, installCommand } = this.status() ?? {};
    // Needs a known status with both a package name and the command to show, because the question
    // quotes that command to the user. Nothing happens while another action runs.
    if (!packageName || !installCommand || this.running()) return;
    const agreed = await this.confirmations.confirm({
      title: `Install ${packageName}?`,
      message: `Orvane will run this command:\n\n${installCommand}\n\nIt downloads and installs a package published by someone other than Orvane. Install it only if you trust its publisher.`,
      confirmText: 'Run install',
    });
    if (agreed) await this.run('install', packageName);
  }

  async uninstall(): Promise<void> {
    const { packageName } = this.status() ?? {};
    if (!packageName || this.running()) return;
    const agreed = await this.confirmations.confirm({
      title: `Uninstall ${packageName}?`,
      message:
        "The package is removed from this machine. This server's configuration is untouched — its command will download the package again the next time it runs.",
      confirmText: 'Uninstall',
      danger: true,
    });
    if (agreed) await this.run('uninstall', packageName);
  }

  private async run(action: Action, packageName: string): Promise<void> {
    // Remembered now, since the field may hold another command once the call has returned.
    const { command } = this;
    const channel = action === 'install' ? IPC.mcp.packageInstall : IPC.mcp.packageUninstall;
    this.running.set(action);
    this.outcome.set(undefined);
    let outcome;
    try {
      const result = await this.ipc.invoke(channel, { command });
      const done = `${packageName} ${action === 'install' ? 'installed' : 'removed'}.`;
      // On failure the text carries the command that was run and its output, so the user can see
      // what went wrong.
      const text = result.ok ? done : `${result.command} failed.\n${result.output}`;
      outcome = { ok: result.ok, text };
    } catch (error) {
      outcome = { ok: false, text: failureText(error, 'Try again.') };
    }
    // Comes before the check of the command. Returning first would leave the action marked as
    // running, and both methods above would refuse from then on.
    this.running.set(undefined);
    // It may be about another command by now.
    if (command !== this.command) return;
    this.outcome.set(outcome);
    // The action may have changed whether the package is here, so the status is asked for anew.
    await this.read();
  }

  private async read(): Promise<void> {
    const isLatest = this.request.begin();
    const status = await this.ipc
      .invoke(IPC.mcp.packageStatus, { command: this.command })
      .catch(() => undefined);
    // An outdated answer must not touch checking either: the newer request is still open and turns
    // it off itself.
    if (!isLatest()) return;
    this.status.set(status);
    this.checking.set(false);
  }
}
