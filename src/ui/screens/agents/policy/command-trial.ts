/*
 * Asks over IPC whether the given policy allows a command that the user types, and shows the
 * verdict with its reason. Typing drops the verdict on the old text, and checkCommand sends the
 * trimmed text together with the policy. A failed call is shown like a refusal, with the failure
 * as its reason. An answer counts only if neither the text nor the policy has changed while it was
 * on its way.
 */
import { Component, inject, input, linkedSignal, signal } from '@angular/core';

import type { AgentPolicy } from '#shared/agent/policy';
import { IPC } from '#shared/channels';

import { IconComponent } from '../../../kit/icon/icon';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';

/** Says what a policy, saved or not, makes of a command. */
@Component({
  selector: 'qx-command-trial',
  imports: [IconComponent],
  template: `
    <label class="qx-label" [attr.for]="id">Try a command</label>
    <div class="line">
      <input
        #command
        class="qx-input"
        placeholder="e.g. npm test"
        autocomplete="off"
        spellcheck="false"
        [id]="id"
        [value]="commandDraft()"
        (input)="write(command.value)"
        (keydown.enter)="checkCommand($event)"
      />
      <button
        type="button"
        class="qx-button"
        [attr.aria-disabled]="checking() || !commandDraft().trim()"
        (click)="checkCommand()"
      >
        Check
      </button>
    </div>
    <p role="status" [class.allowed]="commandCheck()?.allowed">
      @if (commandCheck(); as verdict) {
        <qx-icon [name]="verdict.allowed ? 'check-circle' : 'cancel'" [size]="14" />
        {{ verdict.reason }}
      }
    </p>
  `,
  styles: `
    :host {
      display: grid;
      gap: 0.375rem;
    }

    .line {
      display: flex;
      gap: var(--qx-space-2);
    }

    input {
      font-family: var(--qx-font-mono);
      font-size: var(--qx-type-small);
    }

    /* Holds the place of a verdict in one line. */
    p {
      display: flex;
      gap: var(--qx-space-2);
      min-height: 1.5em;
      color: var(--qx-danger);
      font-size: var(--qx-type-small);
    }

    p.allowed {
      color: var(--qx-success);
    }
  `,
})
export class CommandTrialComponent {
  private readonly ipc = inject(IpcClient);
  private readonly request = new LatestRequest();

  readonly policy = input.required<AgentPolicy>();

  protected readonly id = 'command-trial';
  protected readonly commandDraft = signal('');
  protected readonly checking = signal(false);
  /** A verdict holds for the policy that it was asked of, and for no other. */
  protected readonly commandCheck = linkedSignal<
    AgentPolicy,
    { readonly allowed: boolean; readonly reason: string } | undefined
  >({ source: this.policy, computation: () => undefined });

  protected write(command: string): void {
    this.commandDraft.set(command);
    this.commandCheck.set(undefined);
    // Outdates a check that is still running, so that its answer on the old text is dropped when
    // it arrives.
    this.request.begin();
  }

  /**
   * Serves both Enter and the button. The button is only marked with aria-disabled, which does not
   * stop clicks, so the guard below has to turn away blank commands and a second check.
   */
  protected async checkCommand(event?: Event): Promise<void> {
    event?.preventDefault();
    event?.stopPropagation();
    const command = this.commandDraft().trim();
    if (!command || this.checking()) return;
    // Kept for comparison after the wait. A policy change has already cleared the verdict through
    // commandCheck, and a late answer must not put one back.
    const policy = this.policy();
    const isLatest = this.request.begin();
    const tell = (verdict: { allowed: boolean; reason: string }) => {
      if (isLatest() && this.policy() === policy) this.commandCheck.set(verdict);
    };
    this.checking.set(true);
    try {
      tell(await this.ipc.invoke(IPC.agent.checkCommand, { policy, command }));
    } catch (error) {
      tell({ allowed: false, reason: failureText(error, 'Could not check this command.') });
    } finally {
      // Runs for dropped answers too. Otherwise checking would stay true and no further check
      // could start.
      this.checking.set(false);
    }
  }
}
