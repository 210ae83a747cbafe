import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';

import { AiAvailabilityDirective } from '../../../kit/ai/ai-availability';
import { IconComponent } from '../../../kit/icon/icon';
import { PageHeaderComponent } from '../../../kit/page/page-header';
import { OpenWorkflow } from './open-workflow';
import { WorkflowActions } from './workflow-actions';
import { WorkflowSaving } from './workflow-saving';

/** The name of the workflow, and what can be done with it as a whole. */
@Component({
  selector: 'qx-editor-header',
  imports: [AiAvailabilityDirective, IconComponent, PageHeaderComponent, RouterLink],
  templateUrl: './editor-header.html',
  styleUrl: './editor-header.css',
})
export class EditorHeaderComponent {
  protected readonly open = inject(OpenWorkflow);
  protected readonly actions = inject(WorkflowActions);
  protected readonly saving = inject(WorkflowSaving);

  protected readonly title = computed(() => {
    if (this.open.isNew()) return 'New Workflow';
    return this.open.model()?.name || 'Edit Workflow';
  });
  protected readonly isDefault = computed(() => this.open.selectedId() === DEFAULT_WORKFLOW_ID);
}
