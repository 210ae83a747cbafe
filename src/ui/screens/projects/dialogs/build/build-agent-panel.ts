/*
 * Shows the choice of a build and keeps none of its own: the BuildAgentChoice it injects is the
 * one the dialog provides, so both work on the same signals. The rows of facts and the summary of
 * data placement are computed from the selected agent and follow it. Only whether the privacy
 * preview is open is state of the panel itself.
 */
import { Component, computed, inject, signal } from '@angular/core';

import { providerLabel } from '#shared/ai/provider-label';

import { ApprovalModeSelectComponent } from '../../../../kit/agent/approval-mode-select';
import { ProviderModelSelectComponent } from '../../../../kit/agent/provider-model-select';
import { IconComponent } from '../../../../kit/icon/icon';
import { buildDataPosture } from '../../../../kit/trust/data-posture';
import { MissingAgentComponent } from '../missing-agent';
import { BuildAgentChoice } from './build-agent-choice';
import { UnverifiedAgentComponent } from './unverified-agent';

/** Chooses the agent of a build, and tells what is known of it and where its data goes. */
@Component({
  selector: 'qx-build-agent-panel',
  imports: [
    ApprovalModeSelectComponent,
    IconComponent,
    MissingAgentComponent,
    ProviderModelSelectComponent,
    UnverifiedAgentComponent,
  ],
  templateUrl: './build-agent-panel.html',
  styleUrl: './build-agent-panel.css',
})
export class BuildAgentPanelComponent {
  protected readonly choice = inject(BuildAgentChoice);

  protected readonly showPrivacyPreview = signal(false);
  protected readonly dataPlacementSummary = computed(() => {
    const provider = this.choice.selectedProvider();
    // While no agent is selected, this covers all known agents, even those that can't build, since
    // providers is the unfiltered list.
    return buildDataPosture(provider ? [provider] : this.choice.agents.providers());
  });
  protected readonly summary = computed(() => {
    const provider = this.choice.selectedProvider();
    // The rows stay the same without an agent, with words such as 'Not selected' or '—' in place
    // of values.
    return [
      {
        label: this.choice.isAuto() ? 'Provider (Auto)' : 'Provider',
        value: provider ? providerLabel(provider) : 'Not selected',
      },
      { label: 'Model', value: this.choice.effectiveModel() ?? 'No model configured' },
      { label: 'Auth', value: provider ? (provider.hasApiKey ? 'API key' : 'No key needed') : '—' },
      { label: 'Classification', value: this.choice.selectedClassification() },
      { label: 'Build verification', value: this.choice.selectedBuildVerification() },
    ];
  });

  /** The project's own agent is gone, or can't build. */
  protected readonly isMissing = computed(
    () => !this.choice.isAuto() && !this.choice.selectedProvider(),
  );

  protected chooseAutomatically(): void {
    // Without an id the choice is "Auto", which also ends isMissing. The model is cleared too, or
    // it would come back as soon as the user picked an agent that has a model of that name.
    this.choice.chosenProviderId.set(null);
    this.choice.chosenModel.set(null);
  }
}
