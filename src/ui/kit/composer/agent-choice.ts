import {
  Component,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  model,
  signal,
} from '@angular/core';

import type { AgentPurpose, ProviderConfig } from '#shared/records/provider';

import { ProviderStore } from '../../services/provider-store';
import { providersReadyFor } from '../agent/agent-providers';
import { ApprovalModeSelectComponent } from '../agent/approval-mode-select';
import type { ApprovalMode } from '../agent/approval-modes';
import { ProviderModelSelectComponent } from '../agent/provider-model-select';
import { IconComponent } from '../icon/icon';

export type ProviderPreference = (provider: ProviderConfig) => boolean;

/** Who does the work that a prompt asks for, and how much without asking. */
@Component({
  selector: 'qx-agent-choice',
  imports: [ApprovalModeSelectComponent, IconComponent, ProviderModelSelectComponent],
  host: {
    class: 'qx-quiet',
    '[class.is-compact]': 'compact()',
    '[class.lacks-agent]': 'store.loaded() && !effectiveAgentId()',
  },
  template: `
    @if (!compact()) {
      <qx-icon name="robot" [size]="14" />
    }
    <qx-provider-model-select
      [providers]="providers()"
      [allProviders]="allProviders()"
      [purpose]="purpose()"
      [noneMatchingText]="noneMatchingText()"
      [(providerId)]="providerId"
      [(model)]="model"
      (effectiveProviderChange)="effectiveAgentId.set($event)"
      (effectiveModelChange)="effectiveModel.set($event)"
    />
    @if (showApprovalMode()) {
      <qx-approval-mode-select
        [agentId]="effectiveAgentId()"
        [model]="effectiveModel()"
        [agentMode]="agentMode()"
        [disabled]="modeIsFixed()"
        [(value)]="approvalMode"
      />
    }
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: 0.125rem;
      min-width: 0;
    }

    qx-icon {
      margin-left: 0.375rem;
    }

    qx-approval-mode-select {
      flex: none;
    }

    :host(.is-compact:not(.lacks-agent)) qx-provider-model-select {
      max-width: 20rem;
    }

    /* The way to an agent has the room of what only an agent needs. The composer is the container. */
    @container (width < 25rem) {
      :host(.is-compact.lacks-agent) qx-approval-mode-select {
        display: none;
      }
    }
  `,
})
export class AgentChoiceComponent {
  protected readonly store = inject(ProviderStore);

  /** Null stands for "Auto", here and for the model. */
  readonly providerId = model.required<string | null>();
  readonly model = model.required<string | null>();
  readonly purpose = input.required<AgentPurpose>();
  /** The agents to offer, as long as one of them can do the work. */
  readonly preference = input<ProviderPreference | null>();
  readonly noneMatchingText = input<string>();
  /** Without the icon. */
  readonly compact = input(false, { transform: booleanAttribute });
  readonly showApprovalMode = input(false, { transform: booleanAttribute });
  /** The approval mode can't be changed now. */
  readonly modeIsFixed = input(false);
  /** Null leaves it to the agent's policy. */
  readonly approvalMode = model.required<ApprovalMode | null>();

  protected readonly allProviders = this.store.providers;
  protected readonly providers = computed(() => {
    const all = this.allProviders();
    const preferred = all.filter(this.preference() ?? (() => true));
    if (providersReadyFor(preferred, this.purpose(), all).length === 0) return all;
    return all.filter((each) => preferred.includes(each) || each.id === this.providerId());
  });

  /** The agent and the model that would do the work now, "Auto" resolved. */
  readonly effectiveAgentId = signal<string | null>(null);
  readonly effectiveModel = model<string | null>(null);
  /** An agent that is known has a policy of its own, which the user sees and changes here. */
  readonly modeOfRun = computed(() => (this.effectiveAgentId() ? null : this.approvalMode()));
  protected readonly agentMode = computed(() => {
    const agent = this.allProviders().find(({ id }) => id === this.effectiveAgentId());
    return agent?.agenticPolicy?.approvalMode ?? null;
  });

  constructor() {
    // An agent that was removed shows as "Auto", so "Auto" it is for the owner too.
    effect(() => {
      const chosen = this.providerId();
      const isRemoved =
        chosen && this.store.loaded() && !this.allProviders().some(({ id }) => id === chosen);
      if (!isRemoved) return;
      this.providerId.set(null);
      this.model.set(null);
    });
  }
}
