/*
 * Drives the tab on which a service is chosen, its key entered and the connection tried. The
 * component keeps no copy of the form: its computed values read the shared draft, the latest test
 * result and the stored providers, and follow them. Enter runs through goOn, which tests first,
 * then sends the user to classify models or saves.
 */
import { Component, afterNextRender, computed, inject, viewChild } from '@angular/core';

import { MODEL_CAPABILITY_SHORT_LABELS } from '#shared/ai/model-capabilities';
import { ProviderPresets } from '#shared/ai/provider-presets';
import type { ProviderApiProtocol } from '#shared/providers';

import { IconComponent } from '../../../kit/icon/icon';
import { SelectComponent } from '../../../kit/select/select';
import type { SelectOption } from '../../../kit/select/select-option';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { ProviderStore } from '../../../services/provider-store';
import { TestResultComponent } from '../test-result';
import { AgentDraft } from './agent-draft';
import { AgentEditor } from './agent-editor';
import { CustomProtocolComponent } from './custom-protocol';
import { DraftModels } from './draft-models';
import { DraftTest } from './draft-test';

/**
 * Joins capability labels into a phrase, such as "A, B and C".
 */
const enumeration = new Intl.ListFormat('en-GB');

const PRESETS: readonly SelectOption<string>[] = ProviderPresets.map(({ id, label }) => ({
  value: id,
  label,
}));

const PROTOCOLS: readonly SelectOption<ProviderApiProtocol>[] = [
  { value: 'OLLAMA_NATIVE', label: 'Ollama Native' },
  { value: 'OPENAI_COMPATIBLE', label: 'OpenAI Compatible' },
  { value: 'ANTHROPIC', label: 'Anthropic' },
  { value: 'GEMINI', label: 'Gemini' },
  { value: 'CUSTOM_JSON', label: 'Custom (describe it yourself)' },
];

/** Which service the agent uses, and how it is reached. */
@Component({
  selector: 'qx-connection-tab',
  imports: [
    CustomProtocolComponent,
    FieldErrorComponent,
    IconComponent,
    SelectComponent,
    TestResultComponent,
  ],
  templateUrl: './connection-tab.html',
  styleUrl: './editor-tab.css',
})
export class ConnectionTabComponent {
  protected readonly draft = inject(AgentDraft);
  protected readonly models = inject(DraftModels);
  protected readonly test = inject(DraftTest);
  private readonly editor = inject(AgentEditor);
  private readonly store = inject(ProviderStore);

  protected readonly presets = PRESETS;
  protected readonly protocols = PROTOCOLS;
  protected readonly isCustomProtocol = computed(
    () => this.draft.form().apiProtocol === 'CUSTOM_JSON',
  );
  /**
   * Undefined when the draft matches no preset.
   */
  protected readonly description = computed(
    () => ProviderPresets.find(({ id }) => id === this.draft.providerPreset())?.description,
  );
  /**
   * Gemini takes a key even when the form names no header for it.
   */
  protected readonly takesKey = computed(() => {
    const { apiKeyHeader, apiProtocol } = this.draft.form();
    return apiKeyHeader.trim() !== '' || apiProtocol === 'GEMINI';
  });
  /** What people come back for. */
  protected readonly asksForKey = computed(() => !this.draft.isNew() && this.takesKey());
  protected readonly keyPlaceholder = computed(() => {
    const { id } = this.draft.form();
    // The form never holds the stored key, so whether there is one has to be looked up among the
    // saved agents by id.
    const hasKey = this.store.providers().some((agent) => agent.id === id && agent.hasApiKey);
    if (!this.takesKey()) return 'This service needs no key';
    return hasKey ? 'Stored. Enter another to replace it' : 'Paste the key of your account';
  });
  /**
   * A missing entry and an empty list both count. What a model's name suggests does not.
   */
  protected readonly unclassified = computed(() => {
    const { models, modelClassifications } = this.draft.form();
    return models.some((model) => !modelClassifications[model]?.length);
  });
  /** What the next save takes the models for. */
  protected readonly plan = computed(() => {
    // An agent that is already saved gets an empty list here, hence no model and an empty plan.
    const [model, ...others] = this.draft.isNew() ? this.draft.suggestedModels() : [];
    // While the service lacks one of the models, the draft must not be called ready.
    if (!model || this.test.gone().length > 0) return '';
    if (others.length > 0) return 'Ready to save. Each model is used for what its name suggests.';
    const uses = (this.draft.classificationSuggestions()[model] ?? []).map(
      (use) => MODEL_CAPABILITY_SHORT_LABELS[use],
    );
    return `Ready to save. ${model} is used for ${enumeration.format(uses)}.`;
  });
  private readonly services = viewChild.required<SelectComponent<string>>('services');

  /**
   * The panel can be opened only once the view exists, so the check waits for the first render. It
   * leaves alone a draft that already has changes, and a local one.
   */
  constructor() {
    // A new agent begins with its service.
    afterNextRender(() => {
      const isUntouched = this.draft.isNew() && !this.draft.hasChanges();
      if (isUntouched && this.draft.agentType() === 'remote') this.services().openPanel();
    });
  }

  /** Enter after the key tests it; once it is right, Enter goes on. */
  protected goOn(event: Event): void {
    // Enter with Ctrl or Cmd held is not handled here.
    if (event instanceof KeyboardEvent && (event.ctrlKey || event.metaKey)) return;
    // The result is undefined until a test has finished, and again once the connection is edited,
    // so Enter then tests anew instead of saving.
    if (!this.test.result()?.ok) void this.test.run();
    else if (this.unclassified() && !this.plan()) this.draft.activeTab.set('purpose');
    else void this.editor.save();
  }
}
