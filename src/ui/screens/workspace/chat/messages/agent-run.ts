/*
 * Wraps the card of one agent run and adds buttons to undo its changes, to bring undone ones back
 * or to send the prompt again. It changes no files itself: it asks the user first where files
 * would be set back, then emits. Undo and its reverse leave through the same rollback output and
 * differ only in the commit they carry. The snapshot found in the events serves the undo, and also
 * goes along with each file that is opened.
 */
import { Component, computed, inject, input, output } from '@angular/core';

import type { GitFileStatus } from '#shared/records/git';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { IconComponent } from '../../../../kit/icon/icon';
import { UndoQuestion } from '../../../../services/undo-question';
import { BRING_BACK } from '../../../../services/undone-changes';
import type { VibeChatMessage } from '../vibe-chat';
import { type AgentChange, changedFiles, isSameChange } from './file-change';
import { VibeMessageCardComponent } from './run-card';
import { snapshotOf } from './run-steps';

/** A run of the agent, with what can be done about it afterwards. */
@Component({
  selector: 'qx-agent-run',
  imports: [IconComponent, VibeMessageCardComponent],
  template: `
    <qx-vibe-agent-run-card
      [message]="message()"
      [files]="files()"
      (toggle)="toggle.emit()"
      (openFile)="openFile.emit({ path: $event.path, since: snapshot() })"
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
      } @else if (message().undone; as commit) {
        <button
          type="button"
          class="qx-button qx-button-small qx-button-ghost"
          title="Set all files back to how they were before you undid the changes"
          [disabled]="!idle()"
          (click)="askToBringBack(commit)"
        >
          <qx-icon name="retry" [size]="13" />Bring changes back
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
  private readonly question = inject(UndoQuestion);

  /**
   * Needed for the undo question alone, which gets it together with the commit.
   */
  readonly taskId = input.required<string>();
  readonly message = input.required<VibeChatMessage>();
  /** What the user had asked for. */
  readonly prompt = input('');
  readonly gitFiles = input<readonly GitFileStatus[]>([]);
  /** No other run is at work. */
  readonly idle = input(false);

  readonly toggle = output();
  readonly openFile = output<AgentChange>();
  readonly retry = output<string>();
  /** The snapshot to go back to. */
  readonly rollback = output<string>();

  // Git has news often, and mostly of other files: a long chat is not drawn again for them.
  protected readonly files = computed(
    () => changedFiles(this.message().events ?? [], this.gitFiles()),
    { equal: isSameChange },
  );
  /**
   * Without a prompt there is nothing to send again, so the default of the input hides the button.
   * While another run is at work this button is gone, whereas the one that brings changes back is
   * only disabled.
   */
  protected readonly canRetry = computed(
    () => this.message().status === 'error' && this.idle() && this.prompt() !== '',
  );
  protected readonly snapshot = computed(() => snapshotOf(this.message().events));
  /** From the time before the agent's first change. */
  protected readonly wayBack = computed(() => {
    // Once a run is undone, its message carries the commit that leads forward again. There is then
    // no way back, and the template offers that commit instead, so the two buttons do not appear
    // together.
    const { events = [], undone } = this.message();
    // A command can change files that are not listed as changed, so it counts as work: no files
    // and one 'command' event still allow the undo.
    const hasWorked = this.files().length > 0 || events.some(({ kind }) => kind === 'command');
    return hasWorked && this.idle() && !undone ? this.snapshot() : undefined;
  });

  protected async askForRollback(commit: string): Promise<void> {
    const title = 'Undo everything since this prompt?';
    // The commit is the one from the moment of the click, so the question and the event speak of
    // the same snapshot even if the message changes while the user decides.
    if (await this.question.isSure(this.taskId(), commit, title)) this.rollback.emit(commit);
  }

  protected async askToBringBack(commit: string): Promise<void> {
    // For the parent this is a rollback like any other, here to the commit kept in the message's
    // undone. Without a yes nothing is emitted.
    if (await this.confirmService.confirm(BRING_BACK)) this.rollback.emit(commit);
  }
}
