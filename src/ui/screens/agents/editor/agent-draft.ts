import { Injectable, computed, inject, signal } from '@angular/core';

import { type AgentPolicy, normalizeAgentPolicy } from '#shared/agent/policy';
import { declaredCapabilitiesFromModelName } from '#shared/ai/model-capabilities';
import { defaultChatPath, defaultModelsPath } from '#shared/ai/provider-defaults';
import { ProviderPresets, presetOf } from '#shared/ai/provider-presets';
import type { ProviderApiProtocol } from '#shared/providers';
import { MODEL_CAPABILITIES, type ModelCapability } from '#shared/records/provider';

import { ProviderStore } from '../../../services/provider-store';
import { SettingsStore } from '../../../services/settings-store';
import {
  type AgentForm,
  type AgentType,
  type FormProblems,
  blankForm,
  canEmbed,
} from './agent-form';

export const EDITOR_TABS = [
  { id: 'connection', label: 'Connection' },
  { id: 'access', label: 'Headers & Models' },
  { id: 'limits', label: 'Rate Limits' },
  { id: 'policy', label: 'Agent Policy' },
  { id: 'purpose', label: 'Model Classification' },
] as const;
export type EditorTab = (typeof EDITOR_TABS)[number]['id'];

/** The agent that the user creates or changes, and where the editor stands. Every part of the editor works on it. */
@Injectable()
export class AgentDraft {
  private readonly settings = inject(SettingsStore);
  private readonly providers = inject(ProviderStore);

  readonly creationStage = signal<'select-type' | 'configure'>('select-type');
  readonly agentType = signal<AgentType>('remote');
  readonly activeTab = signal<EditorTab>('connection');
  readonly localTab = signal<'models' | 'policy'>('models');
  readonly providerPreset = signal('ollama-native');
  /** A model name that is being typed. */
  readonly modelDraft = signal('');
  readonly fieldErrors = signal<FormProblems>({});
  /** Why the last save failed. */
  readonly error = signal('');
  readonly saving = signal(false);
  /** How often something was to be put right before a save. */
  readonly refusals = signal(0);

  /** What new agents may do. */
  readonly defaultPolicy = computed<AgentPolicy>(() =>
    normalizeAgentPolicy(this.settings.settings()?.agenticPolicy),
  );
  private readonly state = signal(blankForm(this.defaultPolicy()));
  private readonly opened = signal(this.state());
  readonly form = this.state.asReadonly();
  readonly isNew = computed(() => !this.form().id);
  /** Whether the user would lose something. The local runtime itself says which models it has. */
  readonly hasChanges = computed(() => {
    const models = this.agentType() === 'local' ? [] : undefined;
    const textOf = (form: AgentForm) => JSON.stringify({ ...form, ...(models && { models }) });
    return this.modelDraft().trim() !== '' || textOf(this.form()) !== textOf(this.opened());
  });

  readonly embeddingsBlocked = computed(() => !canEmbed(this.form()));
  /** What the catalogue says of models that were installed here. */
  private readonly catalogued = signal<Readonly<Record<string, readonly ModelCapability[]>>>({});
  /** Chat beside the files of a task is coding: without a model for it, nobody would answer there. */
  private readonly lacksCoding = computed(() => {
    const others = this.providers.providers().filter(({ id }) => id !== this.form().id);
    return ![this.form(), ...others].some(({ modelClassifications }) =>
      Object.values(modelClassifications).some((uses) => uses.includes('coding')),
    );
  });
  /** What each model seems to be for, until the user says it. */
  readonly classificationSuggestions = computed(() =>
    Object.fromEntries(
      this.form().models.map((model) => {
        const declared = this.catalogued()[model] ?? declaredCapabilitiesFromModelName(model);
        const isNeeded = this.lacksCoding() && declared.includes('general');
        const suggested = MODEL_CAPABILITIES.filter(
          (each) => declared.includes(each) || (each === 'coding' && isNeeded),
        );
        return [
          model,
          suggested.filter((each) => each !== 'embedding' || !this.embeddingsBlocked()),
        ];
      }),
    ),
  );

  /** The models that the user has said nothing about, and for which something is suggested. */
  readonly suggestedModels = computed(() => {
    const { models, modelClassifications } = this.form();
    return models.filter(
      (model) =>
        !modelClassifications[model]?.length && this.classificationSuggestions()[model]?.length,
    );
  });

  /** Begins with a form, and forgets what belonged to the one before. */
  start(form: AgentForm, type: AgentType): void {
    this.state.set(form);
    this.opened.set(form);
    this.agentType.set(type);
    this.localTab.set('models');
    this.providerPreset.set(presetOf(form)?.id ?? '');
    this.modelDraft.set('');
    this.catalogued.set({});
    this.fieldErrors.set({});
    this.error.set('');
    this.refusals.set(0);
  }

  set(changes: Partial<AgentForm>): void {
    this.state.update((form) => ({ ...form, ...changes }));
  }

  clearFieldError(field: keyof FormProblems): void {
    this.fieldErrors.update((errors) => ({ ...errors, [field]: undefined }));
  }

  choosePreset(id: string): void {
    const preset = ProviderPresets.find((each) => each.id === id);
    if (!preset) return;
    this.providerPreset.set(id);
    this.set(preset.values);
    this.fieldErrors.set({});
  }

  /** Paths that the user did not change follow the protocol. */
  chooseProtocol(apiProtocol: ProviderApiProtocol): void {
    const { apiProtocol: before, chatPath, modelsPath } = this.form();
    const isUsual = (path: string, usual: string | null) => !path.trim() || path === usual;
    this.set({
      apiProtocol,
      ...(isUsual(chatPath, defaultChatPath(before)) && {
        chatPath: defaultChatPath(apiProtocol) ?? '',
      }),
      ...(isUsual(modelsPath, defaultModelsPath(before)) && {
        modelsPath: defaultModelsPath(apiProtocol) ?? '',
      }),
    });
    this.clearFieldError('customProtocol');
  }

  suggest(model: string, capabilities: readonly ModelCapability[]): void {
    this.catalogued.update((known) => ({ ...known, [model]: capabilities }));
  }

  /** An empty list takes the model's classification away. */
  classify(model: string, capabilities: readonly ModelCapability[]): void {
    const { [model]: _, ...others } = this.form().modelClassifications;
    this.set({
      modelClassifications: capabilities.length > 0 ? { ...others, [model]: capabilities } : others,
    });
    this.clearFieldError('modelClassification');
  }
}
