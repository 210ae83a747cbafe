/*
 * Backs the tab for the settings of the whole workflow. Changes go through the open workflow's
 * edit call, so the tab keeps no form state of its own. Readiness is reduced to one yes or no for
 * the template.
 */
import { Component, computed, inject } from '@angular/core';

import type { WorkflowDefinition } from '#shared/workflow/definition';

import { IconComponent } from '../../../../kit/icon/icon';
import { SelectComponent } from '../../../../kit/select/select';
import { NoticeChoiceComponent } from '../../notice-choice';
import { EXECUTION_MODES } from '../../workflow-choices';
import { OpenWorkflow } from '../open-workflow';
import { Readiness } from '../readiness';
import { TabHeadingComponent } from '../tab-heading';
import { AgentReadinessPanelComponent } from './agent-readiness-panel';
import { UsagePanelComponent } from './usage-panel';
import { VersionHistoryComponent } from './version-history';
import { WorkflowRecords } from './workflow-records';

/** The name, the version and the settings of the workflow as a whole. */
@Component({
  selector: 'qx-details-tab',
  imports: [
    AgentReadinessPanelComponent,
    IconComponent,
    NoticeChoiceComponent,
    SelectComponent,
    TabHeadingComponent,
    UsagePanelComponent,
    VersionHistoryComponent,
  ],
  templateUrl: './details-tab.html',
  styleUrl: './details-tab.css',
})
export class DetailsTabComponent {
  protected readonly open = inject(OpenWorkflow);
  protected readonly records = inject(WorkflowRecords);
  private readonly readiness = inject(Readiness);

  /**
   * Counts warnings as well as errors, unlike the panel's own check, which looks at blocking
   * issues alone.
   */
  protected readonly hasReadinessIssues = computed(
    () => this.readiness.agentReadinessIssues().length > 0,
  );
  protected readonly executionModes = EXECUTION_MODES;

  protected set(changes: Partial<WorkflowDefinition>): void {
    // The merge is shallow: properties that are not named stay, but a nested object in the changes
    // replaces the old one whole.
    this.open.edit((workflow) => Object.assign(workflow, changes));
  }

  /** An empty field is on its way to another number. */
  protected setTimeout({ value }: HTMLInputElement): void {
    // Number('') is 0, so without this check clearing the field would store a timeout of 0.
    // Clearing 30 leaves 30 stored until a digit follows.
    if (value) this.set({ timeoutMinutes: Number(value) });
  }
}
