import { Component, computed, inject, input, signal } from '@angular/core';

import {
  MODEL_CAPABILITY_SHORT_LABELS,
  providerModelsDefaultFirst,
  sortGrants,
} from '#shared/ai/model-capabilities';
import { providerLabel } from '#shared/ai/provider-label';

import { IconComponent } from '../../../kit/icon/icon';
import type { Agent } from '../agent-texts';
import { StoredClassification } from './stored-classification';

/** How many models a card shows before the user asks for all. A local runtime soon has many. */
const FIRST_MODELS = 3;
const FIRST_LOCAL_MODELS = 1;

const GRANT_TEXTS = {
  verified: { ending: ' ✓', title: 'It passed the checks.' },
  declared: { ending: '', title: 'Declared by its name, not measured.' },
  failed: { ending: ' failed', title: 'It did not pass the checks.' },
};

/** The models of an agent, and what each is good for. */
@Component({
  selector: 'qx-agent-models',
  imports: [IconComponent],
  templateUrl: './agent-models.html',
  styleUrl: './agent-models.css',
})
export class AgentModelsComponent {
  protected readonly classification = inject(StoredClassification);

  readonly agent = input.required<Agent>();

  protected readonly label = computed(() => providerLabel(this.agent()));
  /** Measurements are of the default model. */
  private readonly grants = computed(() =>
    sortGrants(this.agent().capabilityProfile?.capabilities ?? []),
  );
  protected readonly isRated = computed(() => this.grants().length > 0);

  /** What the default model has shown that it can do, and is not offered for. */
  protected readonly unusedSkills = computed(() => {
    const used = this.agent().modelClassifications[this.models()[0] ?? ''] ?? [];
    return this.grants()
      .filter(({ capability, status }) => status === 'verified' && !used.includes(capability))
      .map(({ capability }) => MODEL_CAPABILITY_SHORT_LABELS[capability])
      .join(' and ');
  });

  protected readonly isOllama = computed(() => this.agent().providerName === 'OLLAMA');
  /** The user wants to see all models. */
  protected readonly expanded = signal(false);
  protected readonly models = computed(() => providerModelsDefaultFirst(this.agent()));
  private readonly first = computed(() => (this.isOllama() ? FIRST_LOCAL_MODELS : FIRST_MODELS));
  protected readonly shownModels = computed(() =>
    this.expanded() ? this.models() : this.models().slice(0, this.first()),
  );
  protected readonly hasMore = computed(() => this.models().length > this.first());
  /** Models out of view that nobody said anything about. */
  protected readonly hiddenOpen = computed(() => {
    const { modelClassifications } = this.agent();
    const hidden = this.models().slice(this.shownModels().length);
    return hidden.filter((model) => !modelClassifications[model]?.length).length;
  });

  /** What the model is used for, as plain text, and what it failed at. */
  protected skillsOf(model: string) {
    const used = this.agent().modelClassifications[model] ?? [];
    const grants = model === this.models()[0] ? this.grants() : [];
    const failed = grants.filter(({ status }) => status === 'failed');
    const shown = new Set([...used, ...failed.map(({ capability }) => capability)]);
    return [...shown].map((capability) => {
      const status = grants.find((grant) => grant.capability === capability)?.status;
      const { ending = '', title = '' } = status ? GRANT_TEXTS[status] : {};
      return {
        label: MODEL_CAPABILITY_SHORT_LABELS[capability] + ending,
        title,
        tone: status === 'failed' ? 'qx-badge qx-tone-warning' : 'skill',
      };
    });
  }

  protected isMeasured(model: string): boolean {
    const { classifying } = this.classification;
    if (classifying() === this.agent().id && model === this.models()[0]) return true;
    const key = this.classification.modelKey(this.agent().id, model);
    return this.classification.classifyingModel() === key;
  }
}
