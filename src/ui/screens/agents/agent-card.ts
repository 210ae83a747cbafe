import { Component, computed, inject, input } from '@angular/core';

import {
  MODEL_CAPABILITY_SHORT_LABELS,
  providerModelsDefaultFirst,
  sortGrants,
} from '#shared/ai/model-capabilities';

import { runningDuration } from '../../kit/activity/durations';
import { activeOrFirstProvider } from '../../kit/agent/agent-providers';
import { StatusBadgeComponent } from '../../kit/badge/status-badge';
import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { AgentActions } from './agent-actions';
import { type Agent, agentLabel, authText, counted, protocolOf } from './agent-texts';
import { AgentUsageComponent } from './agent-usage';
import { AgentView } from './agent-view';
import { AgentEditor } from './editor/agent-editor';
import { StoredClassification } from './models/stored-classification';
import { TestResultComponent } from './test-result';

/** How many models a card shows before the user asks for all. A local runtime soon has many. */
const FIRST_MODELS = 3;
const FIRST_LOCAL_MODELS = 1;

const GRANT_TEXTS = {
  verified: { tone: 'qx-tone-success', text: 'passed the checks' },
  declared: { tone: '', text: 'declared by its name, not measured' },
  failed: { tone: 'qx-tone-warning', text: 'did not pass the checks' },
};

/** One agent: its connection, models and work, and what can be done with it. */
@Component({
  selector: 'qx-agent-card',
  imports: [
    AgentUsageComponent,
    IconButtonComponent,
    IconComponent,
    StatusBadgeComponent,
    TestResultComponent,
  ],
  host: { '[class.active]': 'agent().active', '[class.erring]': 'errors() > 0' },
  templateUrl: './agent-card.html',
  styleUrl: './agent-card.css',
})
export class AgentCardComponent {
  protected readonly view = inject(AgentView);
  protected readonly actions = inject(AgentActions);
  protected readonly editor = inject(AgentEditor);
  protected readonly classification = inject(StoredClassification);

  readonly agent = input.required<Agent>();

  protected readonly counted = counted;
  protected readonly labels = MODEL_CAPABILITY_SHORT_LABELS;
  protected readonly label = computed(() => agentLabel(this.agent()));
  protected readonly connection = computed(
    () => `Protocol: ${protocolOf(this.agent())} · Auth: ${authText(this.agent())}`,
  );
  protected readonly result = computed(() => this.view.testResults()[this.agent().id]);
  protected readonly errors = computed(() => this.view.statsFor(this.agent().id)?.errors ?? 0);
  /** Until the user chooses one, work goes to the first agent. */
  protected readonly isFirstInLine = computed(
    () => activeOrFirstProvider(this.view.records())?.id === this.agent().id,
  );
  protected readonly wait = computed(() => {
    const left = (this.agent().rateLimitedUntil ?? 0) - this.view.now();
    return left > 0 ? runningDuration(left) : '';
  });
  protected readonly grants = computed(() =>
    sortGrants(this.agent().capabilityProfile?.capabilities ?? []).map((grant) => ({
      label: MODEL_CAPABILITY_SHORT_LABELS[grant.capability],
      ...GRANT_TEXTS[grant.status],
    })),
  );

  /** What the default model has shown that it can do, and is not offered for. */
  protected readonly unusedSkills = computed(() => {
    const { capabilityProfile, modelClassifications } = this.agent();
    const used = modelClassifications[this.models()[0] ?? ''] ?? [];
    return sortGrants(capabilityProfile?.capabilities ?? [])
      .filter(({ capability, status }) => status === 'verified' && !used.includes(capability))
      .map(({ capability }) => MODEL_CAPABILITY_SHORT_LABELS[capability])
      .join(' and ');
  });

  protected readonly isOllama = computed(() => this.agent().providerName === 'OLLAMA');
  protected readonly expanded = computed(() => this.view.expandedModels.ids().has(this.agent().id));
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

  protected isMeasured(model: string): boolean {
    const key = this.classification.modelKey(this.agent().id, model);
    return this.classification.classifyingModel() === key;
  }
}
