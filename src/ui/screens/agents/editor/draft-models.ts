/*
 * Changes the model list and the classifications of the shared draft, for names that are typed,
 * models that are removed or reordered, and events of the local runtime. Each change builds new
 * arrays or objects and hands them to the draft, never altering the old ones. Where the user has
 * to decide, a dialog is awaited and its answer is passed to the same classify call that the
 * direct toggles use.
 */
import { Injectable, inject } from '@angular/core';

import { canonicalOllamaTag } from '#shared/ai/model-names';
import { providerLabel } from '#shared/ai/provider-label';
import { isValidModelName } from '#shared/providers';
import type { ModelCapability } from '#shared/records/provider';

import { ToastService } from '../../../services/toast';
import { ModelClassificationDialog } from '../models/open-classification-dialog';
import { AgentDraft } from './agent-draft';

/** The models of the agent in the editor, and what each is for. Nothing is stored until the save. */
@Injectable()
export class DraftModels {
  private readonly draft = inject(AgentDraft);
  private readonly dialog = inject(ModelClassificationDialog);
  private readonly toasts = inject(ToastService);

  /** Takes over the name that is being typed. */
  addModel(event?: Event): void {
    event?.preventDefault();
    // One trailing comma is dropped, with blanks on either side of it: " llama3.1 , " gives
    // "llama3.1".
    const name = this.draft.modelDraft().trim().replace(/,$/, '').trim();
    // Emptied before the checks, so a rejected name leaves the field as well.
    this.draft.modelDraft.set('');
    if (!name) return;
    if (!isValidModelName(name)) {
      this.toasts.error(`"${name}" doesn't look like a valid model name — skipped.`);
      return;
    }
    this.addModelToForm(name);
    if (this.draft.agentType() !== 'local') this.draft.activeTab.set('purpose');
  }

  addModelToForm(model: string): void {
    const { models } = this.draft.form();
    // A name already in the list is not added twice, but the old error is cleared either way.
    if (!models.includes(model)) this.draft.set({ models: [...models, model] });
    this.draft.clearFieldError('modelClassification');
  }

  removeModel(model: string): void {
    const { models } = this.draft.form();
    this.draft.set({ models: models.filter((name) => name !== model) });
    // Clears its classification too, which would otherwise outlive the model in the form.
    this.draft.classify(model, []);
  }

  /** The first model is the default. */
  makeDefault(model: string): void {
    const { models } = this.draft.form();
    this.draft.set({ models: [model, ...models.filter((name) => name !== model)] });
  }

  toggleModelCapability(model: string, capability: ModelCapability): void {
    const current = this.draft.form().modelClassifications[model] ?? [];
    this.draft.classify(
      model,
      current.includes(capability)
        ? current.filter((each) => each !== capability)
        : [...current, capability],
    );
  }

  acceptSuggestion(model: string): void {
    this.draft.classify(model, this.draft.classificationSuggestions()[model] ?? []);
  }

  /** Asks what a model of the form is for. */
  async openClassifyDialog(model: string): Promise<void> {
    // Null means that no choice was made and changes nothing. An empty list is a choice and is
    // passed on.
    const chosen = await this.promptDraftModelClassification(model);
    if (chosen) this.draft.classify(model, chosen);
  }

  /** The local runtime has a new model. */
  async onModelClassificationRequested({
    model,
    suggestions,
  }: {
    readonly model: string;
    readonly suggestions: readonly ModelCapability[];
  }): Promise<void> {
    this.addModelToForm(model);
    // Has to come before the dialog, which reads its suggestions from the draft.
    this.draft.suggest(model, suggestions);
    const chosen = await this.promptDraftModelClassification(model);
    if (chosen) {
      // Without a choice the model stays in the list unclassified, and the notice below says what
      // is still needed.
      this.draft.classify(model, chosen);
      return;
    }
    this.toasts.info(
      'Not classified yet',
      `${model} needs at least one classification before this agent can be saved.`,
    );
  }

  /** The models of the local runtime are those that it has. The default one stays first. */
  onOllamaInstalledModelsChanged(tags: readonly string[]): void {
    const { models, modelClassifications } = this.draft.form();
    // Matches names by their canonical form, so two spellings of one tag meet. The value is the
    // tag as the runtime reports it.
    const names = new Map(tags.map((tag) => [canonicalOllamaTag(tag), tag]));
    const nameOf = (model = '') => names.get(canonicalOllamaTag(model));
    // With models ['b', 'c'] and tags ['a', 'b'] the list becomes ['b', 'a']. If the default is
    // not installed, the tags keep their own order and the first of them becomes the default.
    const first = nameOf(models[0]);
    this.draft.set({
      models: first ? [first, ...tags.filter((tag) => tag !== first)] : tags,
      // A model that had another name here keeps what it is for.
      modelClassifications: Object.fromEntries(
        Object.entries(modelClassifications).map(([model, uses]) => [nameOf(model) ?? model, uses]),
      ),
    });
  }

  private promptDraftModelClassification(
    model: string,
  ): Promise<readonly ModelCapability[] | null> {
    // The form is read once, when the dialog opens, so the label and the current uses belong to
    // the same state.
    const form = this.draft.form();
    return this.dialog.ask({
      model,
      agentLabel: providerLabel(form),
      suggested: this.draft.classificationSuggestions()[model] ?? [],
      current: form.modelClassifications[model] ?? [],
      measured: false,
      ...(this.draft.embeddingsBlocked() && {
        disabledCapabilities: ['embedding'],
        disabledNote:
          'Embeddings requires the OpenAI Compatible protocol. Other classifications remain available.',
      }),
    });
  }
}
