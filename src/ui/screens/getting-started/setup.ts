/*
 * Holds the state of the onboarding steps and carries out what each step asks for. load() fetches
 * the saved state together with the providers, workflows and settings, and resume() turns that
 * state into signals and a step to continue at. From there the user goes from role to engine to
 * workspace to ready, with goTo() making each move. What is saved goes over IPC, and the answer
 * replaces the private status. The saving signal is shared by the actions that write, so most of
 * them return early while another is under way.
 */
import { Injectable, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import { IPC } from '#shared/channels';
import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';
import type { OnboardingRole, OnboardingState } from '#shared/records/onboarding';

import { failureText } from '../../services/failure-text';
import { IpcClient } from '../../services/ipc-client';
import { ProviderStore } from '../../services/provider-store';
import { SettingsStore } from '../../services/settings-store';
import { ToastService } from '../../services/toast';
import { WorkflowStore } from '../../services/workflow-store';
import { CurrentRoute } from '../../shell/current-route';
import { OnboardingRolePresets } from './role-presets';

/**
 * The four steps are numbered in the order in which the user passes them. The step signal holds
 * one of these numbers.
 */
export const ROLE = 0;
export const ENGINE = 1;
export const WORKSPACE = 2;
export const READY = 3;

/** How far the user has come with setting up, and each step on the way. */
@Injectable()
export class Setup {
  private readonly ipc = inject(IpcClient);
  private readonly router = inject(Router);
  private readonly route = inject(CurrentRoute);
  private readonly toasts = inject(ToastService);
  private readonly providers = inject(ProviderStore);
  private readonly workflows = inject(WorkflowStore);
  private readonly settings = inject(SettingsStore);

  readonly loading = signal(true);
  readonly saving = signal(false);
  readonly error = signal('');
  /** Agents, workflows or settings could not be loaded. */
  readonly partialFailure = signal(false);
  readonly step = signal(ROLE);
  readonly selectedRole = signal<OnboardingRole | null>(null);
  readonly installSampleData = signal(false);
  readonly downloadDefaultModel = signal(true);
  readonly preparingDefaultModel = signal(false);
  /**
   * The onboarding state as an IPC call last returned it. It is null until load(), chooseRole() or
   * complete() has succeeded.
   */
  private readonly status = signal<OnboardingState | null>(null);

  readonly selectedPreset = computed(() =>
    OnboardingRolePresets.find(({ id }) => id === this.selectedRole()),
  );
  /** Those of the role, or else the one that can always be installed anew. */
  readonly recommendedWorkflows = computed(() => {
    // Filters the loaded workflows by id, so the result keeps the order of the store and not that
    // of the wanted ids.
    const present = (wanted: readonly string[]) =>
      this.workflows.workflows().filter(({ id }) => wanted.includes(id));
    const ofRole = present(this.selectedPreset()?.workflowIds ?? []);
    // For finance this gives the convert studio if it is loaded. If it is not, the default
    // workflow is looked up, and the result is empty when that is missing too, which is what
    // installStarter() checks for.
    return ofRole.length > 0 ? ofRole : present([DEFAULT_WORKFLOW_ID]);
  });
  readonly providerReady = this.providers.isAgentConfigured;
  /**
   * A missing setting and one of blanks alone both become an empty string, which the workspace
   * step reads as not chosen.
   */
  readonly workspaceRoot = computed(() => this.settings.settings()?.workspaceRoot?.trim() ?? '');
  readonly sampleAlreadyInstalled = computed(() => this.status()?.sampleDataInstalled === true);

  async load(): Promise<void> {
    this.loading.set(true);
    this.error.set('');
    this.partialFailure.set(false);
    // The four loads run side by side and none can stop the others. Only the first outcome decides
    // between resuming and the error text; a failure among the rest sets partialFailure and leaves
    // the page usable.
    const [status, ...others] = await Promise.allSettled([
      this.ipc.invoke(IPC.onboarding.status),
      this.providers.load(),
      this.workflows.load(),
      this.settings.load(),
    ]);
    if (status.status === 'fulfilled') this.resume(status.value);
    else this.error.set(failureText(status.reason, 'Onboarding state is unavailable.'));
    this.partialFailure.set(others.some((outcome) => outcome.status === 'rejected'));
    this.loading.set(false);
  }

  goTo(step: number): void {
    this.step.set(step);
    // The button that led here is gone.
    this.route.focusContent();
  }

  async chooseRole(role: OnboardingRole): Promise<void> {
    if (this.saving()) return;
    this.selectedRole.set(role);
    await this.toasts.once(this.saving, 'Role not saved', async () => {
      // The step changes as soon as the role is saved, before the starter is installed. A failure
      // of the starter is swallowed, since otherwise it would be reported as a role that was not
      // saved.
      this.status.set(await this.ipc.invoke(IPC.onboarding.saveRole, { role }));
      this.goTo(ENGINE);
      // Without it there is nothing to recommend, which the next step says.
      await this.installStarter().catch(() => undefined);
    });
  }

  /** Goes on whether or not there is a model in the end: a hosted one will do. */
  async continueToWorkspaceStep(installDefaultModel: () => Promise<boolean>): Promise<void> {
    if (this.preparingDefaultModel()) return;
    if (this.downloadDefaultModel()) {
      this.preparingDefaultModel.set(true);
      // A rejected installation counts the same as one that answers false: both show the toast,
      // and the user still reaches the workspace step.
      const isInstalled = await installDefaultModel().catch(() => false);
      this.preparingDefaultModel.set(false);
      if (!isInstalled) {
        this.toasts.error(
          'Gemma was not installed',
          'You can continue with cloud AI and install a local model later from AI Agents.',
        );
      }
    }
    this.goTo(WORKSPACE);
  }

  /** A model is offered nowhere before the user has said what it is for. */
  async openMandatoryClassification(): Promise<void> {
    this.toasts.info(
      'Classification required',
      'Choose one or more classifications for the installed model before it can appear in Orvane.',
    );
    // Takes the first provider named OLLAMA. Its id opens that agent for editing, while no match
    // opens the form for a new local one.
    const agent = this.providers.providers().find(({ providerName }) => providerName === 'OLLAMA');
    // A new profile has no agent yet that could use the model.
    const queryParams = agent ? { edit: agent.id } : { new: 'local' };
    await this.router.navigate(['/agents'], { queryParams });
  }

  async complete(): Promise<void> {
    const role = this.selectedRole();
    if (!role || this.saving()) return;
    await this.toasts.once(this.saving, 'Setup not completed', async () => {
      // resume() ticks installSampleData when the samples are already there, so the second
      // condition is needed: with both true, false is sent and nothing is asked for twice.
      const status = await this.ipc.invoke(IPC.onboarding.complete, {
        role,
        installSampleData: this.installSampleData() && !this.sampleAlreadyInstalled(),
        downloadDefaultModelApproved: this.downloadDefaultModel(),
      });
      this.status.set(status);
      this.goTo(READY);
      this.toasts.success('Workspace ready', 'Your recommended starting points are ready to use.');
    });
  }

  async skip(): Promise<void> {
    if (this.saving()) return;
    await this.toasts.once(this.saving, 'Could not skip setup', async () => {
      await this.ipc.invoke(IPC.onboarding.skip);
      await this.router.navigateByUrl('/home');
    });
  }

  async replayOnboarding(): Promise<void> {
    await this.toasts.once(this.saving, 'Could not reset onboarding', async () => {
      await this.ipc.invoke(IPC.onboarding.reset);
      // Going back comes before load(), because resume() moves the step only for a role in
      // progress or a completed setup. After a reset it may leave the step alone, and that would
      // keep the user on the last page.
      this.goTo(ROLE);
      await this.load();
    });
  }

  /** A new profile gets the built-in workflow when it is first needed. */
  private async installStarter(): Promise<void> {
    // The check needs fresh workflows, and the second load brings the restored default into the
    // store, where recommendedWorkflows() picks it up.
    await this.workflows.load();
    if (this.recommendedWorkflows().length > 0) return;
    await this.ipc.invoke(IPC.workflow.resetDefault);
    await this.workflows.load();
  }

  private resume(status: OnboardingState): void {
    this.status.set(status);
    this.selectedRole.set(status.role);
    this.installSampleData.set(status.sampleDataInstalled);
    this.downloadDefaultModel.set(status.downloadDefaultModelApproved);
    // A saved role with progress in_progress continues at step 1, even if the user had got as far
    // as the workspace step. Without a role the step stays as it is.
    if (status.role && status.progress === 'in_progress') this.step.set(ENGINE);
    if (status.progress === 'completed') this.step.set(READY);
  }
}
