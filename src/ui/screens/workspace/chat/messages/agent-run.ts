import { Component, computed, inject, input, output } from '@angular/core';

import type { GitFileStatus } from '#shared/records/git';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { IconComponent } from '../../../../kit/icon/icon';
import type { VibeChatMessage } from '../vibe-chat';
import { changedFiles, isSameChange } from './file-change';
import { VibeMessageCardComponent } from './run-card';
import { SNAPSHOT } from './run-steps';

/** A run of the agent, with what can be done about it afterwards. */
@Component({
  selector: 'qx-agent-run',
  imports: [IconComponent, VibeMessageCardComponent],
  template: `
    <qx-vibe-agent-run-card
      [message]="message()"
      [files]="files()"
      (toggle)="toggle.emit()"
      (openFile)="openFile.emit($event.path)"
    >
      @if (wayBack(); as commit) {
        <button
          type="button"
          class="qx-button qx-button-small qx-button-ghost"
          title="Set all files back to how they were before this prompt"
          (click)="askForRollback(commit)"
        >
          <qx-icon name="undo" [size]="13" />Undo changes…
        </button>
      }
      @if (canRetry()) {
        <button
          type="button"
          class="qx-button qx-button-small qx-button-ghost"
          title="Send the same prompt once more"
          (click)="retry.emit(prompt())"
        >
          <qx-icon name="retry" [size]="13" />Try again
        </button>
      }
    </qx-vibe-agent-run-card>
  `,
  styles: `
    :host {
      display: block;
    }
  `,
})
export class AgentRunComponent {
  private readonly confirmService = inject(ConfirmService);

  readonly message = input.required<VibeChatMessage>();
  /** What the user had asked for. */
  readonly prompt = input('');
  readonly gitFiles = input<readonly GitFileStatus[]>([]);
  /** No other run is at work. */
  readonly idle = input(false);

  readonly toggle = output();
  readonly openFile = output<string>();
  readonly retry = output<string>();
  /** The commit to go back to. */
  readonly rollback = output<string>();

  // Git has news often, and mostly of other files: a long chat is not drawn again for them.
  protected readonly files = computed(
    () => changedFiles(this.message().events ?? [], this.gitFiles()),
    { equal: isSameChange },
  );
  protected readonly canRetry = computed(
    () => this.message().status === 'error' && this.idle() && this.prompt() !== '',
  );
  /** From the time before the agent's first change. */
  protected readonly wayBack = computed(() => {
    const { events = [], cleanCommit } = this.message();
    if (!this.idle() || this.files().length === 0) return undefined;
    const snapshot = events.find(({ title }) => title === SNAPSHOT);
    return /^Git commit ([0-9a-f]+)/.exec(snapshot?.detail ?? '')?.[1] ?? cleanCommit;
  });

  protected async askForRollback(commit: string): Promise<void> {
    const made = this.files().filter(({ action }) => action === 'added');
    const names = made.map(({ path }) => path).join(', ');
    const isSure = await this.confirmService.confirm({
      title: 'Undo everything since this prompt?',
      message: [
        `All files go back to commit ${commit.slice(0, 7)}, from before the agent began. Whatever was changed or committed since then is lost, your own work too.`,
        ...(names ? [`Files that git does not know yet stay where they are: ${names}`] : []),
      ].join('\n\n'),
      confirmText: 'Undo everything',
      danger: true,
      icon: 'undo',
    });
    if (isSure) this.rollback.emit(commit);
  }
}
