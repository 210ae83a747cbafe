/*
 * Holds the form for a new or an existing project and hands the result to whoever opened the
 * dialog. `given` decides which it is: null means a new project, which also needs a folder that is
 * fit for use. The field values are copied into signals at the start, so a later change in the
 * store does not overwrite what the user types, while `project` follows the store. `confirm` comes
 * last: it takes in a rule still being typed, lets the memory panel save itself, and closes the
 * dialog with the trimmed values.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal, viewChild } from '@angular/core';

import type { Project } from '#shared/records/project';

import { ProviderModelSelectComponent } from '../../../../kit/agent/provider-model-select';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { LoaderComponent } from '../../../../kit/small/loader';
import { ProjectStore } from '../../../../services/project-store';
import { BuildAgents } from '../build-agents';
import { MissingAgentComponent } from '../missing-agent';
import type { ProjectDetails } from '../project-dialogs';
import { ProjectFolder } from './project-folder';
import { ProjectFolderFieldsComponent } from './project-folder-fields';
import { ProjectMemoryPanelComponent } from './project-memory-panel';
import { ProjectRulesComponent } from './project-rules';
import { ProjectSettingsPanelComponent } from './project-settings-panel';

/** The details of a new project, or those of one that is there. The opener stores them. */
@Component({
  selector: 'qx-project-details-dialog',
  imports: [
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    LoaderComponent,
    MissingAgentComponent,
    ProjectFolderFieldsComponent,
    ProjectMemoryPanelComponent,
    ProjectRulesComponent,
    ProjectSettingsPanelComponent,
    ProviderModelSelectComponent,
  ],
  providers: [BuildAgents, ProjectFolder],
  host: { class: 'qx-dialog' },
  templateUrl: './project-details-dialog.html',
  styleUrl: './project-details-dialog.css',
})
export class ProjectDetailsDialogComponent {
  private readonly given = inject<Project | null>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<ProjectDetails>>(DialogRef);
  private readonly store = inject(ProjectStore);
  protected readonly agents = inject(BuildAgents);
  /**
   * Provided by this component, so the folder fields below it inject the same instance and
   * `canCreate` sees what is chosen there.
   */
  protected readonly folder = inject(ProjectFolder);
  private readonly rules = viewChild.required(ProjectRulesComponent);
  /**
   * Optional, unlike the rules: the panel may not be on screen, and `confirm` has to cope with
   * that.
   */
  private readonly memory = viewChild(ProjectMemoryPanelComponent);

  /** As it is now: a build may write into its memory meanwhile. */
  protected readonly project = computed(
    () => this.store.projects().find(({ id }) => id === this.given?.id) ?? this.given,
  );

  protected readonly name = signal(this.given?.name ?? '');
  protected readonly description = signal(this.given?.description ?? '');
  protected readonly aiRules = signal<readonly string[]>(this.given?.aiRules ?? []);
  protected readonly selectedProviderId = signal(this.given?.agentProviderId ?? null);
  protected readonly selectedModel = signal(this.given?.agentModel ?? null);
  /**
   * Null means that no agent was chosen, which is fine. A chosen one counts as missing when it is
   * not among the providers that can code now.
   */
  protected readonly isAgentMissing = computed(() => {
    const chosen = this.selectedProviderId();
    return chosen !== null && !this.agents.codingProviders().some(({ id }) => id === chosen);
  });
  protected readonly showError = signal(false);
  protected readonly advancedOpen = signal(false);
  /** What is written there stays when it is closed again. */
  protected readonly wasAdvancedOpen = signal(false);
  protected readonly isSaving = signal(false);

  /**
   * An existing project needs a name and nothing more, as its folder is settled. A new one needs a
   * usable folder too.
   */
  protected readonly canCreate = computed(
    () => this.name().trim() !== '' && (this.given !== null || this.folder.isUsable()),
  );
  /** What is missing. */
  protected readonly obstacle = computed(() => {
    // Stays silent until the user has tried to confirm, and goes silent again as soon as the form
    // is complete.
    if (!this.showError() || this.canCreate()) return '';
    if (!this.name().trim()) return 'Give the project a name.';
    if (!this.folder.workspaceRoot()) return 'Choose where the project folder goes.';
    // From here on the name and the path are there, so the folder is what stands in the way. It is
    // blocked, has files that the user has not agreed to take over, or has no result yet; "new"
    // and "empty" would have passed `canCreate`.
    const verdict = this.folder.verdict();
    if (verdict.kind === 'blocked') return verdict.message;
    return verdict.kind === 'adopt'
      ? 'Say that the existing folder may be used, or choose another one.'
      : 'The folder has not been checked yet.';
  });

  constructor() {
    if (!this.given) void this.folder.suggestLocation();
  }

  protected setName(name: string): void {
    this.name.set(name);
    // The folder is named after the project until the user names it, so the folder service has to
    // hear of each change. Setting `name` alone would leave the path behind.
    this.folder.projectName.set(name);
  }

  protected takeFolderName(name: string): void {
    // A chosen folder lends its name to a project that has none, but does not replace a name that
    // was typed.
    if (!this.name().trim()) this.setName(name);
  }

  protected toggleAdvanced(): void {
    this.advancedOpen.update((open) => !open);
    // Set on the first toggle and not reset here.
    this.wasAdvancedOpen.set(true);
  }

  protected leave(): void {
    this.dialog.close();
  }

  protected async confirm(): Promise<void> {
    // The attempt turns the hints on instead of closing, and `obstacle` then says what is missing.
    if (!this.canCreate()) return this.showError.set(true);
    if (this.isSaving()) return;
    // What was typed and not added yet is meant as well.
    this.rules().addRule();
    this.isSaving.set(true);
    // With no memory panel there is nothing to save, which counts as saved. If the panel answers
    // false, the dialog stays open so that the edited memory is not lost.
    const isMemorySaved = (await this.memory()?.saveChanges()) ?? true;
    this.isSaving.set(false);
    if (!isMemorySaved) return;
    // A model means nothing without its provider, so the result has a null model when no provider
    // is chosen.
    const agentProviderId = this.selectedProviderId();
    this.dialog.close({
      name: this.name().trim(),
      description: this.description().trim(),
      workspaceRoot: this.given?.workspaceRoot ?? this.folder.workspaceRoot(),
      aiRules: [...this.aiRules()],
      agentProviderId,
      agentModel: agentProviderId ? this.selectedModel() : null,
      adoptExisting: this.folder.verdict().kind === 'adopt' && this.folder.adoptExisting(),
    });
  }
}
