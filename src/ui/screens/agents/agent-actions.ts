/*
 * Runs the commands on agents that are already set up and keeps track of which one is under way.
 * Testing, activating and removing exclude each other through `isBusy`, while clearing errors has
 * a flag of its own. The work goes to `ProviderStore`; results, selection and statistics live in
 * `AgentView`, from which the cards draw. Commands that remove something ask first, and check
 * again after the answer that nothing else has started meanwhile.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, computed, inject, signal } from '@angular/core';

import { defaultProviderModel } from '#shared/ai/model-capabilities';
import { providerLabel } from '#shared/ai/provider-label';
import { IPC } from '#shared/channels';
import { counted } from '#shared/text/counted';

import type { RecordAction, RecordActions } from '../../kit/collection/record-actions';
import { ConfirmService } from '../../kit/confirm/confirm';
import { failureText } from '../../services/failure-text';
import { IpcClient } from '../../services/ipc-client';
import { ProviderStore } from '../../services/provider-store';
import { ToastService } from '../../services/toast';
import type { Agent } from './agent-texts';
import { AgentView } from './agent-view';
import { AgentEditor } from './editor/agent-editor';
import type { AgentErrorHistoryData } from './errors/agent-error-history-dialog';
import { StoredClassification } from './models/stored-classification';

/** What the user does with agents that are set up. */
@Injectable()
export class AgentActions implements RecordActions<Agent> {
  private readonly store = inject(ProviderStore);
  private readonly view = inject(AgentView);
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmService = inject(ConfirmService);
  private readonly dialog = inject(Dialog);
  private readonly editor = inject(AgentEditor);
  private readonly classification = inject(StoredClassification);

  /** The agent that is being tested, made the active one, or removed. */
  readonly testing = signal<string | null>(null);
  /**
   * Holds an id, not a flag, so that a card can tell whether it is the one concerned.
   */
  readonly activating = signal<string | null>(null);
  readonly deleting = signal<string | null>(null);
  /** Several are being removed. */
  readonly deletingSelected = signal(false);
  /**
   * Left out of `isBusy`: resetting the statistics does not stand in the way of work on the
   * agents.
   */
  readonly clearingErrors = signal(false);

  readonly isBusy = computed(
    () =>
      this.testing() !== null ||
      this.activating() !== null ||
      this.deleting() !== null ||
      this.deletingSelected(),
  );

  open(agent: Agent): void {
    this.editor.edit(agent);
  }

  /**
   * Opens the same editor as `open`, but at its connection part.
   */
  enterKey(agent: Agent): void {
    this.editor.edit(agent, 'connection');
  }

  /**
   * Builds the entries for one agent. The disabled flags are fixed when the list is built, so each
   * command below checks `isBusy` again when it runs.
   */
  menuItems(agent: Agent): readonly RecordAction[] {
    const isBusy = this.isBusy();
    return [
      { id: 'edit', label: 'Edit', icon: 'edit', keys: 'Enter', run: () => this.open(agent) },
      {
        id: 'test',
        label: 'Test',
        icon: 'plug',
        disabled: isBusy,
        run: () => this.test(agent.id),
      },
      {
        id: 'activate',
        label: 'Make active',
        icon: 'power',
        disabled: isBusy || agent.active,
        run: () => this.activate(agent),
      },
      {
        id: 'measure',
        label: 'Measure again',
        icon: 'activity',
        disabled: !defaultProviderModel(agent),
        // Needs a default model to measure, hence the condition above.
        run: () => this.classification.reclassify(agent),
      },
      {
        id: 'errors',
        label: 'Error history',
        icon: 'alert',
        run: () => this.openErrorHistory(agent),
      },
      {
        id: 'remove',
        label: 'Remove',
        icon: 'trash',
        keys: 'Delete',
        danger: true,
        disabled: isBusy,
        // Leads to the question first, never straight to the removal.
        run: () => this.confirmDelete(agent),
      },
    ];
  }

  /**
   * A test started by the user. A result with `ok` false is kept for the card without a toast,
   * whereas a thrown error gives both.
   */
  async test(id: string): Promise<void> {
    if (this.isBusy()) return;
    // Passed in place of a title, because a thrown error must also replace the result on the card.
    const tell = (error: unknown) => {
      const message = failureText(error, 'Could not test this agent connection.');
      this.keepResult(id, { ok: false, message });
      this.toasts.error('Agent Test Failed', message);
    };
    // The pair names the signal and the value that marks this agent as the one being tested.
    await this.toasts.once([this.testing, id], tell, async () => {
      const result = await this.store.test(id);
      this.keepResult(id, result);
      if (result.ok) this.toasts.success('Agent connection verified');
    });
  }

  /**
   * Finds out by itself whether the service lets the agent in, and answers that. The card tells only
   * when it does not.
   */
  async check(id: string): Promise<boolean> {
    // Remembered as an object, so that a result stored during the wait can be recognised by
    // identity.
    const before = this.view.testResults()[id];
    // A thrown error becomes undefined: the answer is then false, and the card keeps what it had.
    const result = await this.store.test(id).catch(() => undefined);
    // A test that the user began meanwhile is the newer one.
    if (result && (before || !result.ok) && this.view.testResults()[id] === before) {
      // Reached when the test failed or an older result needs replacing. A first check that
      // succeeds stores nothing and only answers true; one that follows an old failure overwrites
      // it.
      this.keepResult(id, result);
    }
    // Answers for this check, even if its result was not kept because a newer one was there.
    return result?.ok === true;
  }

  /**
   * The success message comes after the store has finished, so a failed activation is not
   * announced as done.
   */
  async activate(agent: Agent): Promise<void> {
    if (this.isBusy()) return;
    await this.toasts.once([this.activating, agent.id], 'Agent Not Activated', async () => {
      await this.store.activate(agent.id);
      this.toasts.success(`${providerLabel(agent)} is now the active agent`);
    });
  }

  async confirmDelete(agent: Agent): Promise<void> {
    if (this.isBusy()) return;
    const agreed = await this.confirmService.confirm({
      title: 'Remove provider?',
      message: `"${providerLabel(agent)}" will be removed from the failover chain. You can add it again later.`,
      confirmText: 'Remove',
      danger: true,
    });
    // Another command may have begun while the question was open.
    if (!agreed || this.isBusy()) return;
    await this.toasts.once([this.deleting, agent.id], 'Agent Not Removed', async () => {
      await this.store.remove(agent.id);
      // Not awaited, so slow statistics do not hold up the message or keep the agent marked as
      // being removed.
      void this.view.refreshStats();
      this.toasts.success('Agent removed');
    });
  }

  async removeSelected(): Promise<void> {
    // Copied before the question, so the agents removed are the ones that were counted, even if
    // the selection changes meanwhile.
    const ids = [...this.view.selectedIds()];
    if (ids.length === 0 || this.isBusy()) return;
    const agents = counted(ids.length, 'agent');
    const agreed = await this.confirmService.confirm({
      title: 'Remove selected agents?',
      message: `${agents} will be removed from the failover chain. You can add them again later.`,
      confirmText: 'Remove',
      danger: true,
    });
    if (!agreed || this.isBusy()) return;
    await this.toasts.once(this.deletingSelected, 'Some Agents Were Not Removed', async () => {
      await this.store.removeMany(ids);
      // Runs only when the removal went through; after an error the selection stands and can be
      // tried again.
      this.view.clearSelection();
      void this.view.refreshStats();
      this.toasts.success(`${agents} removed`);
    });
  }

  async openErrorHistory(agent: Agent): Promise<void> {
    // Loaded on first use; the import at the top brings in only the data type.
    const { AgentErrorHistoryDialogComponent } =
      await import('./errors/agent-error-history-dialog');
    const label = providerLabel(agent);
    const data: AgentErrorHistoryData = {
      provider: agent,
      agentLabel: label,
      stats: this.view.statsFor(agent.id),
      // The dialog gets the bare clearing, without the question and message of
      // `clearErrorHistory`.
      onClearErrors: () => this.clearErrors(),
    };
    this.dialog.open(AgentErrorHistoryDialogComponent, {
      ariaLabel: `Error history for ${label}`,
      disableClose: false,
      data,
    });
  }

  /**
   * The variant with a question and a message. The flag is checked before and after the question,
   * since a clearing may start while it is open.
   */
  async clearErrorHistory(): Promise<void> {
    if (this.clearingErrors()) return;
    const agreed = await this.confirmService.confirm({
      title: 'Clear recorded agent errors?',
      message:
        'Forgets the error count and any descriptions Orvane kept. Nothing about your agents changes, and new failures are recorded as they happen.',
      confirmText: 'Clear',
      icon: 'trash',
    });
    if (!agreed || this.clearingErrors()) return;
    await this.toasts.once(this.clearingErrors, 'Could not clear the error history', async () => {
      await this.clearErrors();
      this.toasts.success('Cleared', 'Agent error history was reset.');
    });
  }

  /**
   * The order matters: statistics read before the clearing has finished would bring the old errors
   * back.
   */
  private async clearErrors(): Promise<void> {
    await this.ipc.invoke(IPC.metrics.clearAgentErrors);
    await this.view.refreshStats();
  }

  /**
   * Makes a new record with one entry replaced, so the signal sees a change and results of other
   * agents stay.
   */
  private keepResult(id: string, result: Awaited<ReturnType<ProviderStore['test']>>): void {
    this.view.testResults.update((results) => ({ ...results, [id]: result }));
  }
}
