/*
 * Starts from the agent stored in the project, and closes with a ProjectBuildChoice for whoever
 * opened it, or with nothing when the user leaves. It provides BuildAgents and BuildAgentChoice
 * itself, so each open dialog loads the agents and has a choice of its own, which the components
 * inside it share. What still stands in the way is gathered in obstacle, and run closes the dialog
 * only when that is empty.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import { providerLabel } from '#shared/ai/provider-label';
import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { LoaderComponent } from '../../../../kit/small/loader';
import { BuildAgents } from '../build-agents';
import type { ProjectBuildChoice, ProjectBuildDialogData } from '../project-dialogs';
import { BuildAgentChoice } from './build-agent-choice';
import { BuildAgentPanelComponent } from './build-agent-panel';
import { MODE_WORDS, primaryActionLabel } from './build-words';

/** Settles who builds a project, and with which files, before the build starts. */
@Component({
  selector: 'qx-project-build-dialog',
  imports: [
    BuildAgentPanelComponent,
    IconButtonComponent,
    IconComponent,
    LoaderComponent,
    RouterLink,
  ],
  providers: [BuildAgents, BuildAgentChoice],
  host: { class: 'qx-dialog' },
  templateUrl: './project-build-dialog.html',
  styleUrl: './project-build-dialog.css',
})
export class ProjectBuildDialogComponent {
  protected readonly counted = counted;
  protected readonly data = inject<ProjectBuildDialogData>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<ProjectBuildChoice>>(DialogRef);
  protected readonly choice = inject(BuildAgentChoice);

  /**
   * Plain values and no signals, because the data is handed over once, when the dialog opens.
   */
  protected readonly words = MODE_WORDS[this.data.mode];
  protected readonly primaryActionLabel = primaryActionLabel(this.data);
  protected readonly counts = [
    { label: 'Specs', value: this.data.specCount },
    { label: 'To build', value: this.data.pendingCount },
    { label: 'Done', value: this.data.completedCount },
    { label: 'Failed', value: this.data.failedCount, isWarning: this.data.failedCount > 0 },
  ];
  protected readonly agentName = computed(() => {
    const provider = this.choice.selectedProvider();
    return provider && providerLabel(provider);
  });

  /** The user takes the files as they are for the paused specs. */
  protected readonly restartFromCurrent = signal(false);
  /** What the user has to do before the build can start. */
  protected readonly obstacle = computed(() => {
    // Has to be asked apart from acceptance: without a model nothing needs confirmation, so
    // isAccepted is true then. The order also decides which single obstacle the user reads first.
    if (!this.choice.canBuild()) return 'Choose an agent first.';
    if (!this.choice.isAccepted()) return 'Accept this agent, or choose another.';
    // With two diverged specs the start waits until the user takes the files as they are; with
    // none this is passed over.
    if (this.data.divergedCount > 0 && !this.restartFromCurrent()) {
      return 'Decide about the files first.';
    }
    return '';
  });
  protected readonly canStart = computed(() => this.obstacle() === '');

  constructor() {
    // A null id starts the dialog in "Auto". An id whose agent can't build is kept, so the user
    // learns that it is missing and no other agent takes its place silently.
    this.choice.chosenProviderId.set(this.data.project.agentProviderId);
    this.choice.chosenModel.set(this.data.project.agentModel);
  }

  protected leave(): void {
    this.dialog.close();
  }

  protected run(): void {
    // Holds however run was called, so nothing unsettled gets out of the dialog.
    if (!this.canStart()) return;
    // With no diverged specs this is false even if restartFromCurrent was set, and 'continue' is
    // sent.
    const isRestart = this.data.divergedCount > 0 && this.restartFromCurrent();
    this.dialog.close({
      checkpointResolution: isRestart ? 'restart_from_current' : 'continue',
      ...this.choice.toRequest(),
    });
  }
}
