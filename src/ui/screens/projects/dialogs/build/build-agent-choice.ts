/*
 * Holds the state that the build dialog and its parts share. The user's wish goes in through two
 * signals, and what is shown or sent is computed from them and from the agents in BuildAgents.
 * selectedProvider and effectiveModel turn the wish into an agent and a model that can be used
 * now; the classification, the verification and toRequest read those two and not the wish.
 * Acceptance and check message belong to that resulting pair and reset when it changes.
 * verifyAgent measures the model and reloads the agents, and the computed values follow.
 */
import { Injectable, computed, inject, linkedSignal, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import {
  MODEL_CAPABILITY_SHORT_LABELS,
  isCodingVerified,
  providerModelsDefaultFirst,
} from '#shared/ai/model-capabilities';

import {
  effectiveProviderFor,
  modelCapabilityProfileOf,
  providerIsReady,
  providerNeedsMeasuring,
} from '../../../../kit/agent/agent-providers';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { BuildAgents } from '../build-agents';
import type { ProjectBuildChoice } from '../project-dialogs';

/** The agent and the model of one build, and what is known of their skill. */
@Injectable()
export class BuildAgentChoice {
  private readonly ipc = inject(IpcClient);
  readonly agents = inject(BuildAgents);

  /** None stands for "Auto". */
  readonly chosenProviderId = signal<string | null>(null);
  /**
   * May name a model that the agent no longer has; effectiveModel then passes over it.
   */
  readonly chosenModel = signal<string | null>(null);
  readonly isAuto = computed(() => !this.chosenProviderId());

  readonly readyProviders = computed(() => this.agents.providers().filter(providerIsReady));
  readonly measuringProviders = computed(() =>
    this.agents.providers().filter(providerNeedsMeasuring),
  );

  /** None when the chosen agent can't build any more. */
  readonly selectedProvider = computed(() => {
    const coding = this.agents.codingProviders();
    return this.isAuto()
      ? effectiveProviderFor(coding, this.agents.history())
      : coding.find(({ id }) => id === this.chosenProviderId());
  });
  /**
   * With models a and b, a chosen b gives b, a chosen x that is gone gives a, and no models at all
   * give null. "Auto" ignores the chosen model, since it may belong to another agent.
   */
  readonly effectiveModel = computed(() => {
    const models = providerModelsDefaultFirst(this.selectedProvider());
    const chosen = this.isAuto() ? null : this.chosenModel();
    return models.find((model) => model === chosen) ?? models[0] ?? null;
  });
  readonly canBuild = computed(() => this.effectiveModel() !== null);

  private readonly classification = computed(() => {
    const model = this.effectiveModel();
    return (model && this.selectedProvider()?.modelClassifications[model]) || [];
  });
  readonly selectedClassification = computed(() => {
    // The classification is empty without a model too, and would read 'Not classified'.
    if (!this.canBuild()) return 'Unknown';
    const labels = this.classification().map((name) => MODEL_CAPABILITY_SHORT_LABELS[name]);
    return labels.join(' · ') || 'Not classified';
  });
  readonly selectedClassifiedForCoding = computed(() => this.classification().includes('coding'));

  /**
   * A profile without checks counts as none, so that it reads as unmeasured and not as failed.
   */
  private readonly profile = computed(() => {
    const profile = modelCapabilityProfileOf(this.selectedProvider(), this.effectiveModel());
    return profile && profile.checks.length > 0 ? profile : undefined;
  });
  readonly selectedBuildVerificationState = computed(() => {
    const profile = this.profile();
    if (!profile) return 'unmeasured';
    // Everything measured but not verified is 'failed' here, even where selectedBuildVerification
    // only says 'Measured — not verified for Coding'.
    return isCodingVerified(profile.capabilities) ? 'verified' : 'failed';
  });
  readonly selectedBuildVerification = computed(() => {
    const profile = this.profile();
    if (!profile) return 'Not measured';
    const coding = profile.capabilities.find(({ capability }) => capability === 'coding');
    if (coding?.status === 'verified') return 'Passed for Coding';
    return coding?.status === 'failed'
      ? 'Coding checks failed'
      : 'Measured — not verified for Coding';
  });
  /**
   * Takes in unmeasured models as well as failed ones. Only the failed ones need the user's
   * acceptance; an unmeasured one may start at once, and toRequest still marks it with
   * allowUnverifiedAgent.
   */
  readonly unverifiedChoice = computed(
    () => this.canBuild() && this.selectedBuildVerificationState() !== 'verified',
  );
  readonly requiresUnverifiedConfirmation = computed(
    () => this.canBuild() && this.selectedBuildVerificationState() === 'failed',
  );

  /** What was accepted, and what a check said, is about this agent and model alone. */
  private readonly subject = computed(
    () => `${this.selectedProvider()?.id}::${this.effectiveModel()}`,
  );
  /**
   * Goes back to false when the subject becomes another text. A reload that leaves agent and model
   * the same keeps the acceptance.
   */
  readonly acceptedUnverifiedAgent = linkedSignal({
    source: this.subject,
    computation: () => false,
  });
  readonly verifyMessage = linkedSignal({ source: this.subject, computation: () => '' });
  readonly verifying = signal(false);

  readonly isAccepted = computed(
    () => !this.requiresUnverifiedConfirmation() || this.acceptedUnverifiedAgent(),
  );

  /** The agent and model that the user sees, in "Auto" too. */
  toRequest(): Omit<ProjectBuildChoice, 'checkpointResolution'> {
    const provider = this.selectedProvider();
    const model = this.effectiveModel();
    if (!provider || !model) return {};
    return {
      providerId: provider.id,
      model,
      ...(this.unverifiedChoice() && this.isAccepted() && { allowUnverifiedAgent: true }),
    };
  }

  /** Has the model do the exercises that a coding agent must pass. */
  async verifyAgent(): Promise<void> {
    const id = this.selectedProvider()?.id;
    const model = this.effectiveModel();
    // The button is only marked with aria-disabled, which stops no clicks, so a second check is
    // held off here.
    if (!id || !model || this.verifying()) return;
    const subject = this.subject();
    // The user may choose another agent while the check runs, and the outcome must not appear
    // beside that one.
    const say = (message: string) => {
      if (this.subject() === subject) this.verifyMessage.set(message);
    };
    this.verifying.set(true);
    say('Checking this agent against the build checks. This takes about a minute.');
    try {
      await this.ipc.invoke(IPC.provider.classify, { id, model });
      // Has to end before the message is chosen, because unverifiedChoice reads the reloaded
      // agents.
      await this.agents.reload();
      say(
        this.unverifiedChoice()
          ? 'Still not verified for Coding. You can accept it and build anyway.'
          : 'Verified for Coding.',
      );
    } catch (error) {
      say(failureText(error, 'The check could not be completed.'));
    } finally {
      // Without this a failed check would block all later ones.
      this.verifying.set(false);
    }
  }
}
