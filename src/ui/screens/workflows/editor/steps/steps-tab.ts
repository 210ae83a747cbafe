import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject, linkedSignal } from '@angular/core';

import type { WorkflowDefinition } from '#shared/workflow/definition';

import { CodeEditorComponent } from '../../../../kit/code-editor/code-editor';
import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { WorkflowStore } from '../../../../services/workflow-store';
import { WorkflowCanvasComponent } from '../../canvas/workflow-canvas';
import { DefinitionFiles } from '../definition-files';
import { invalidStepNames } from '../invalid-step-names';
import { OpenWorkflow } from '../open-workflow';
import { TabHeadingComponent } from '../tab-heading';
import { WorkflowSaving } from '../workflow-saving';
import { ComponentReview } from './component-review';
import { ComponentReviewPanelComponent } from './component-review-panel';

/** The steps, drawn on the canvas or as text. It can take the whole window. */
@Component({
  selector: 'qx-steps-tab',
  imports: [
    CodeEditorComponent,
    ComponentReviewPanelComponent,
    IconButtonComponent,
    IconComponent,
    TabHeadingComponent,
    WorkflowCanvasComponent,
  ],
  host: {
    '[class.is-maximized]': 'isMaximized()',
    '(document:keydown.escape)': 'leaveFullscreen($event)',
  },
  templateUrl: './steps-tab.html',
  styleUrl: './steps-tab.css',
})
export class StepsTabComponent {
  private readonly dialogs = inject(Dialog);
  protected readonly open = inject(OpenWorkflow);
  protected readonly saving = inject(WorkflowSaving);
  protected readonly review = inject(ComponentReview);
  protected readonly files = inject(DefinitionFiles);
  protected readonly workflows = inject(WorkflowStore).workflows;

  protected readonly isMaximized = linkedSignal({
    source: this.open.tab,
    computation: () => false,
  });
  protected readonly modes = [
    { id: 'visual' as const, label: 'Visual' },
    { id: 'json' as const, label: 'JSON' },
  ];
  protected readonly stepCount = computed(() => this.open.model()?.steps.length ?? 0);
  protected readonly invalidStepNames = computed(() =>
    invalidStepNames(this.open.validation()?.errors ?? []),
  );

  /** What the canvas makes of the workflow. It tells that there was an edit right after. */
  protected take(workflow: WorkflowDefinition): void {
    this.open.model.set(workflow);
  }

  protected leaveFullscreen(event: Event): void {
    if (!this.isMaximized() || event.defaultPrevented || this.dialogs.openDialogs.length > 0)
      return;
    event.preventDefault();
    this.isMaximized.set(false);
  }
}
