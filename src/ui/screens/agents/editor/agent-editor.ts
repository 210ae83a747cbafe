/*
 * Takes an agent from opening the editor to storing it. The opening methods fill the shared draft
 * first and then show the dialog, which reads everything from that draft. Saving completes and
 * checks the draft, writes the record to the store, closes the dialog and publishes the id in a
 * signal that the page follows. One window reference keeps a second dialog from opening over the
 * first.
 */
import { Dialog, type DialogRef } from '@angular/cdk/dialog';
import { DestroyRef, Injectable, Injector, inject, signal } from '@angular/core';

import { ProviderPresets } from '#shared/ai/provider-presets';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { failureText } from '../../../services/failure-text';
import { ProviderStore } from '../../../services/provider-store';
import { SettingsStore } from '../../../services/settings-store';
import { ToastService } from '../../../services/toast';
import type { Agent } from '../agent-texts';
import { AgentView } from '../agent-view';
import { AgentDraft, type EditorTab } from './agent-draft';
import { type FormProblems, blankForm, formOf, problemsOf, recordOf, typeOf } from './agent-form';
import { DraftModels } from './draft-models';

/** Opens the editor over the page, and saves what was made in it. */
@Injectable()
export class AgentEditor {
  private readonly draft = inject(AgentDraft);
  private readonly models = inject(DraftModels);
  private readonly store = inject(ProviderStore);
  private readonly view = inject(AgentView);
  private readonly toasts = inject(ToastService);
  private readonly confirmService = inject(ConfirmService);
  private readonly dialog = inject(Dialog);
  private readonly injector = inject(Injector);
  private readonly page = inject(DestroyRef);
  /**
   * Set while the dialog is open; show opens one only when this is undefined.
   */
  private window: Pick<DialogRef, 'close'> | undefined;

  /** The agent that was saved last, for the page to show. */
  readonly savedId = signal<string | null>(null);

  constructor() {
    const settings = inject(SettingsStore);
    // The default policy of new agents is computed from the settings. If loading fails, the editor
    // still works, with the policy that is derived from missing settings.
    if (!settings.settings()) settings.load().catch(() => undefined);
    // The dialog lies in an overlay outside the page, so it has to be closed when the page goes.
    this.page.onDestroy(() => this.cancelForm());
  }

  openCreate(): void {
    if (this.view.managedByOrganization()) {
      this.toasts.info(
        `AI Agents are managed by ${this.view.managingOrganization()}`,
        'An administrator configures them on the Orvane web dashboard.',
      );
      return;
    }
    // Starting resets form, errors and typed model name, but neither tab nor stage, so both are
    // set here. Otherwise the editor would stand where it was left the last time.
    this.draft.start(blankForm(this.draft.defaultPolicy()), 'remote');
    this.draft.activeTab.set('connection');
    this.draft.creationStage.set('select-type');
    void this.show();
  }

  edit(agent: Agent, tab: EditorTab = 'purpose'): void {
    if (this.view.managedByOrganization()) {
      this.toasts.info(
        `${agent.providerName} is managed by ${this.view.managingOrganization()}`,
        'You can see how it is configured, but an administrator changes it on the web dashboard.',
      );
      return;
    }
    // The form given to start is also what hasChanges compares with later, so an agent that was
    // merely opened counts as unchanged.
    this.draft.start(formOf(agent, this.draft.defaultPolicy()), typeOf(agent));
    this.draft.activeTab.set(tab);
    this.draft.creationStage.set('configure');
    void this.show();
  }

  /**
   * The local runtime is one agent, whatever models it has. Without an address, it is the one that is
   * set up on this machine.
   */
  selectAgentType(type: 'local' | 'remote'): void {
    const existing = this.view.records().find((agent) => typeOf(agent) === 'local');
    if (type === 'local' && existing) {
      // With the dialog open already, edit just exchanges the draft under it, because show does
      // not open a second window.
      this.edit(existing);
      return;
    }
    const form = blankForm(this.draft.defaultPolicy());
    this.draft.start(type === 'local' ? { ...form, baseUrl: '', models: [] } : form, type);
    // The window is not opened here: this moves an editor on that openCreate has brought up.
    this.draft.creationStage.set('configure');
  }

  selectOtherLocalServer(): void {
    const preset = ProviderPresets.find(({ id }) => id === 'lm-studio');
    // The values of the preset win over the blank ones. If no preset has this id, the form simply
    // stays blank.
    const form = { ...blankForm(this.draft.defaultPolicy()), ...preset?.values };
    this.draft.start(form, 'local-other');
    this.draft.creationStage.set('configure');
  }

  /** Escape is easily pressed by mistake, and nothing brings a typed form back. */
  async leave(): Promise<void> {
    if (this.draft.saving()) return;
    // Before the configure stage nothing has been entered, so no question is asked.
    const isLost = this.draft.creationStage() === 'configure' && this.draft.hasChanges();
    const agreed =
      !isLost ||
      (await this.confirmService.confirm({
        title: 'Discard your changes?',
        message: 'What you entered for this agent is not saved yet.',
        confirmText: 'Discard',
        cancelText: 'Keep editing',
        danger: true,
      }));
    if (agreed) this.cancelForm();
  }

  /** Closes the editor without saving. */
  cancelForm(): void {
    this.window?.close();
    this.window = undefined;
  }

  async save(): Promise<void> {
    // A second press while the first save is running would store a new agent twice.
    if (this.draft.saving()) return;
    this.draft.error.set('');
    // A model name still in the input counts as meant. It is added before the suggestions and the
    // check, so that both take it into account.
    if (this.draft.modelDraft().trim()) this.models.addModel();
    // The editor shows what is suggested. Who saves a new agent without another word agrees.
    if (this.draft.isNew() && this.draft.agentType() !== 'local') {
      for (const model of this.draft.suggestedModels()) this.models.acceptSuggestion(model);
    }
    const problems = problemsOf(this.draft.form(), this.draft.agentType());
    // Set also when there are no problems, which clears the marks of an earlier attempt.
    this.draft.fieldErrors.set(problems);
    if (Object.keys(problems).length > 0) {
      this.showProblems(problems);
      return;
    }
    this.draft.saving.set(true);
    // A new form has no id, so the ids from before the save tell which record is new: with a and b
    // known, and a, b and c afterwards, c was added. This must be read before the upsert.
    const known = new Set(this.view.records().map(({ id }) => id));
    const { id } = this.draft.form();
    try {
      await this.store.upsert(recordOf(this.draft.form()));
      this.cancelForm();
      this.dismissComplaints();
      this.toasts.success(id ? 'Agent updated' : 'Agent added');
      const added = this.view.records().find((agent) => !known.has(agent.id));
      // Null if the new record is not found; the page then does nothing.
      this.savedId.set(id ?? added?.id ?? null);
    } catch (error) {
      const reason = failureText(error, 'Could not save this agent configuration.');
      // The dialog stays open with the draft as it was, so the user can try again.
      this.draft.error.set(reason);
      this.toasts.error('Agent Not Saved', reason);
    } finally {
      this.draft.saving.set(false);
    }
  }

  private showProblems(problems: FormProblems): void {
    // Classification goes first when several things are wrong; the other problems belong to the
    // connection tab.
    this.draft.activeTab.set(problems.modelClassification ? 'purpose' : 'connection');
    this.draft.localTab.set('models');
    // Tells the dialog to focus the first invalid control, after the tab was switched to the one
    // that shows it.
    this.draft.refusals.update((count) => count + 1);
    const messages = Object.values(problems);
    const all = messages.join(' ');
    this.toasts.error(
      'Agent not saved',
      messages.length === 1 ? all : `${messages.length} things to fix: ${all}`,
    );
  }

  /** A saved agent has none of the faults that the last notices tell of. */
  private dismissComplaints(): void {
    for (const { id, title } of this.toasts.toasts()) {
      // Compared in lower case because the two notices differ: a refused form says "Agent not
      // saved", a failed write "Agent Not Saved".
      if (title.toLowerCase() === 'agent not saved') this.toasts.dismiss(id);
    }
  }

  private async show(): Promise<void> {
    // Loaded on first use. The dialog itself imports this service, so a static import here would
    // make a circle.
    const { AgentEditorDialogComponent } = await import('./agent-editor-dialog');
    // Checked after the wait, since another call may have opened the window or the page may have
    // gone meanwhile.
    if (this.window || this.page.destroyed) return;
    // With this injector the dialog gets the same draft and editor that the page provides, not
    // others or none.
    const window = this.dialog.open(AgentEditorDialogComponent, { injector: this.injector });
    this.window = window;
    // The dialog can also close without cancelForm. A reference left behind would keep the editor
    // from opening again.
    window.closed.subscribe(() => (this.window = undefined));
  }
}
