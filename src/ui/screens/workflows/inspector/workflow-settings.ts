/*
 * Shows a form for the workflow that is being edited and hands each change to WorkflowEditing. The
 * template reads the workflow from that service and draws nothing while there is none. Its
 * handlers all end in edit, which merges a partial definition into the workflow, so a new field
 * needs just a control that calls edit with its property. The choices for category, mode and
 * notices come from modules outside this component.
 */
import { Component, computed, inject } from '@angular/core';

import type { WorkflowDefinition } from '#shared/workflow/definition';

import { SelectComponent } from '../../../kit/select/select';
import { WorkflowEditing } from '../editing/workflow-editing';
import { NoticeChoiceComponent } from '../notice-choice';
import { KeptTextDirective } from '../step-editors/kept-text';
import { EXECUTION_MODES, categoryOptions } from '../workflow-choices';

/** Edits the workflow itself, for hosts of the canvas that have no fields for it. */
@Component({
  selector: 'qx-workflow-settings',
  imports: [KeptTextDirective, NoticeChoiceComponent, SelectComponent],
  template: `
    @if (workflow(); as model) {
      @for (field of texts; track field.key) {
        <label class="qx-field" [class]="field.key">
          <span class="qx-label">{{ field.label }}</span>
          <input
            #text
            class="qx-input"
            [qxKeptText]="model[field.key]"
            (input)="setText(field.key, text.value)"
          />
        </label>
      }
      <div class="qx-field">
        <span class="qx-label">Category</span>
        <qx-select
          ariaLabel="Category"
          [options]="categories()"
          [value]="model.category"
          (valueChange)="$event && edit({ category: $event })"
        />
      </div>
      <label class="qx-field">
        <span class="qx-label">Timeout (minutes)</span>
        <input
          #minutes
          class="qx-input"
          type="number"
          min="1"
          max="1440"
          [qxKeptText]="'' + model.timeoutMinutes"
          (input)="setTimeout(minutes.valueAsNumber)"
        />
      </label>
      <div class="switches">
        <label class="qx-choice">
          <input
            type="checkbox"
            [checked]="model.enabled"
            (change)="edit({ enabled: !model.enabled })"
          />
          Enabled
        </label>
        <label class="qx-choice">
          <input
            type="checkbox"
            [checked]="model.continueOnFailure"
            (change)="edit({ continueOnFailure: !model.continueOnFailure })"
          />
          Continue on failure
        </label>
        <span>Execution:</span>
        <qx-select
          ariaLabel="Execution"
          [searchable]="false"
          [options]="modes"
          [value]="model.executionMode"
          (valueChange)="$event && edit({ executionMode: $event })"
        />
        <qx-notice-choice
          [notices]="model.notifications"
          (noticesChange)="edit({ notifications: $event })"
        />
      </div>
    }
  `,
  styleUrl: './workflow-settings.css',
})
export class WorkflowSettingsComponent {
  private readonly editing = inject(WorkflowEditing);
  /**
   * Shares the service's accessor, so edits made elsewhere show up in the form without any
   * copying.
   */
  protected readonly workflow = this.editing.workflow;

  /**
   * The "as const" keeps the keys as literals, so they fit the union that setText takes; a plain
   * array would widen them to string. Each key is also the CSS class of its label.
   */
  protected readonly texts = [
    { key: 'name', label: 'Workflow name' },
    { key: 'workflowVersion', label: 'Version' },
    { key: 'description', label: 'Description' },
  ] as const;
  protected readonly modes = EXECUTION_MODES;
  protected readonly categories = computed(() => {
    // The workflow's own category is passed along as an extra one: "Custom" gives ["Custom"],
    // while an empty or missing category, or no workflow at all, gives an empty list.
    const own = this.workflow()?.category;
    return categoryOptions(own ? [own] : []);
  });

  protected edit(changes: Partial<WorkflowDefinition>): void {
    // Object.assign is shallow: a nested object replaces the old one whole. That is why the notice
    // control has to hand over the complete notifications, not just the flag that changed.
    this.editing.edit((workflow) => Object.assign(workflow, changes));
  }

  /**
   * The union repeats the keys of texts, so another text field needs its key in both places.
   */
  protected setText(key: 'name' | 'workflowVersion' | 'description', text: string): void {
    this.edit({ [key]: text });
  }

  /** An empty field is on its way to another number. */
  protected setTimeout(minutes: number): void {
    // NaN, which an empty number field yields, fails both comparisons and leaves the last valid
    // timeout. The range is checked before rounding: 1.5 is stored as 2, while 0.6 and 1440.4 are
    // refused.
    if (minutes >= 1 && minutes <= 1440) this.edit({ timeoutMinutes: Math.round(minutes) });
  }
}
