/*
 * Gives the template the open workflow, its saving, the component review and the list of
 * workflows. It keeps no state of its own: the step count and the names of the invalid steps
 * follow the signals of OpenWorkflow.
 */
import { Component, computed, inject } from '@angular/core';

import { CodeEditorComponent } from '../../../../kit/code-editor/code-editor';
import { WorkflowStore } from '../../../../services/workflow-store';
import { WorkflowCanvasComponent } from '../../canvas/workflow-canvas';
import { invalidStepNames } from '../invalid-step-names';
import { OpenWorkflow } from '../open-workflow';
import { WorkflowSaving } from '../workflow-saving';
import { ComponentReview } from './component-review';
import { ComponentReviewPanelComponent } from './component-review-panel';

/** The steps, drawn on the canvas or as text. */
@Component({
  selector: 'qx-steps-tab',
  imports: [CodeEditorComponent, ComponentReviewPanelComponent, WorkflowCanvasComponent],
  templateUrl: './steps-tab.html',
  styleUrl: './steps-tab.css',
})
export class StepsTabComponent {
  protected readonly open = inject(OpenWorkflow);
  protected readonly saving = inject(WorkflowSaving);
  protected readonly review = inject(ComponentReview);
  protected readonly workflows = inject(WorkflowStore).workflows;

  /**
   * Without a model the count is 0. Only the top level is counted, not steps nested in others.
   */
  protected readonly stepCount = computed(() => this.open.model()?.steps.length ?? 0);
  /**
   * While there is no check result, the errors count as an empty list.
   */
  protected readonly invalidStepNames = computed(() =>
    invalidStepNames(this.open.validation()?.errors ?? []),
  );
}
