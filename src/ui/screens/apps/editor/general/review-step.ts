/*
 * Sums up the draft of the open app as pairs of label and text. `details` reads the draft from
 * `OpenApp` and looks up its workflow and category by id in the two stores, so it is computed
 * again when any of them changes. Nothing here changes the draft.
 */
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { BeginsHereDirective } from '../../../../kit/keyboard/begins-here';
import { AppStore } from '../../../../services/app-store';
import { WorkflowStore } from '../../../../services/workflow-store';
import { AppSaving } from '../app-saving';
import { fieldTypeLabel } from '../fields/field-types';
import { FormBuilder } from '../form-builder';
import { OpenApp } from '../open-app';

/** A last look at a new app, with what is still in its way. */
@Component({
  selector: 'qx-review-step',
  imports: [BeginsHereDirective, IconComponent],
  templateUrl: './review-step.html',
  styleUrls: ['./general-fields.css', './review-step.css'],
})
export class ReviewStepComponent {
  protected readonly open = inject(OpenApp);
  protected readonly saving = inject(AppSaving);
  protected readonly builder = inject(FormBuilder);
  private readonly store = inject(AppStore);
  private readonly workflows = inject(WorkflowStore);
  protected readonly typeLabel = fieldTypeLabel;

  protected readonly details = computed(() => {
    const draft = this.open.draft();
    const workflow = this.workflows.workflows().find(({ id }) => id === draft?.workflowId);
    const category = this.store.categories().find(({ id }) => id === draft?.category);
    // Names and descriptions use `||` because a blank text trims to an empty string, which `??`
    // would let through: "  " reads "Not set". An id that its store doesn't list reads as if
    // nothing were chosen.
    return [
      { label: 'App Name:', text: draft?.name.trim() || 'Not set' },
      { label: 'Workflow:', text: workflow?.name ?? 'None selected' },
      { label: 'Description:', text: draft?.description.trim() || 'None' },
      { label: 'Category:', text: category?.name ?? 'Uncategorised' },
      { label: 'Status:', text: draft?.enabled ? 'Active' : 'Disabled' },
    ];
  });
}
