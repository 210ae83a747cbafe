/*
 * Shows the stored default policy in the policy editor and writes it to the settings when the user
 * saves. If the settings are not there when the dialog opens, the constructor loads them, and a
 * page state shows the progress, or the error with a way to try again. Edits stay in a local
 * signal until save, so Cancel only has to close the dialog with null.
 */
import { DialogRef } from '@angular/cdk/dialog';
import { Component, inject, linkedSignal, signal, untracked } from '@angular/core';

import { type AgentPolicy, DEFAULT_AGENT_POLICY, normalizeAgentPolicy } from '#shared/agent/policy';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { PageStateComponent } from '../../../kit/page/page-state';
import { failureText } from '../../../services/failure-text';
import { SettingsStore } from '../../../services/settings-store';
import { ToastService } from '../../../services/toast';
import { AgentPolicyEditorComponent } from './agent-policy-editor';

/** Edits the policy of agents that have none of their own. It closes with the saved one. */
@Component({
  selector: 'qx-default-agent-policy-dialog',
  imports: [AgentPolicyEditorComponent, IconButtonComponent, IconComponent, PageStateComponent],
  host: { class: 'qx-dialog qx-dialog-large' },
  template: `
    <header class="qx-dialog-header">
      <qx-icon name="shield" [size]="20" />
      <div>
        <h2>Default agent policy</h2>
        <p>
          New agents start with this policy, and agents without one of their own — such as agents
          your organization manages — run under it. Each agent can still be given its own policy.
        </p>
      </div>
      <button qxIconButton="x" label="Close" (click)="cancel()"></button>
    </header>
    <div class="qx-dialog-body">
      @if (settings.settings()) {
        <qx-agent-policy-editor
          heading=""
          [policy]="policy()"
          [defaultPolicy]="builtIn"
          (policyChange)="policy.set($event)"
        />
      } @else {
        <qx-page-state
          [kind]="loadError() ? 'error' : 'loading'"
          [title]="
            loadError() ? 'The default policy could not be read' : 'Reading the default policy'
          "
          [message]="loadError()"
          [actionLabel]="loadError() && 'Try again'"
          actionIcon="refresh"
          (action)="load()"
        />
      }
    </div>
    <footer class="qx-dialog-footer">
      <button type="button" class="qx-button qx-button-ghost" (click)="cancel()">Cancel</button>
      <button
        type="button"
        class="qx-button qx-button-primary"
        [attr.aria-disabled]="saving() || !settings.settings()"
        (click)="save()"
      >
        <qx-icon name="check" [size]="15" />
        {{ saving() ? 'Saving…' : 'Save default' }}
      </button>
    </footer>
  `,
  styles: `
    :host {
      min-height: min(40rem, calc(100vh - 2rem));
    }

    .qx-dialog-body {
      display: grid;
    }
  `,
})
export class DefaultAgentPolicyDialogComponent {
  /**
   * Null means that the user cancelled. The CDK closes with undefined when Escape or the backdrop
   * ends a dialog, so an opener should treat both as "nothing saved".
   */
  private readonly dialog = inject<DialogRef<AgentPolicy | null>>(DialogRef);
  private readonly toasts = inject(ToastService);
  protected readonly settings = inject(SettingsStore);

  /** What "Reset to default" returns to here. */
  protected readonly builtIn = DEFAULT_AGENT_POLICY;
  protected readonly saving = signal(false);
  protected readonly loadError = signal('');
  /** Later news of the settings do not undo what the user changed. */
  protected readonly policy = linkedSignal({
    // Turns from false to true once the settings arrive, and only such a change computes the
    // policy anew. The untracked read below keeps the settings themselves from becoming a
    // dependency, which would throw away edits at each update.
    source: () => this.settings.settings() !== null,
    computation: () => normalizeAgentPolicy(untracked(this.settings.settings)?.agenticPolicy),
  });

  constructor() {
    // The promise can be left alone, because load turns a failure into loadError.
    if (!this.settings.settings()) void this.load();
  }

  protected async load(): Promise<void> {
    // Emptying the error first brings the page state back from "error" to "loading" during another
    // try.
    this.loadError.set('');
    try {
      await this.settings.load();
    } catch (error) {
      this.loadError.set(failureText(error, 'Could not load desktop settings.'));
    }
  }

  protected cancel(): void {
    this.dialog.close(null);
  }

  protected async save(): Promise<void> {
    // The button stays clickable despite aria-disabled. Without this check, a save before the
    // settings are read would replace the stored policy with the built-in one.
    if (this.saving() || !this.settings.settings()) return;
    // Read once before the wait, so the policy that is stored is also the one that the dialog
    // closes with.
    const agenticPolicy = this.policy();
    await this.toasts.once(this.saving, 'Could not save the default policy', async () => {
      // Must come before the toast and the close: if it rejects, both are skipped and the dialog
      // stays open with the edits.
      await this.settings.update({ agenticPolicy });
      this.toasts.success('Default agent policy saved', 'New agents start with it from now on.');
      this.dialog.close(agenticPolicy);
    });
  }
}
