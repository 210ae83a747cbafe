/**
 * Shows a form for the workflow that is being edited and hands each change to WorkflowEditing. The
 * template reads the workflow from that service and draws nothing while there is none. The
 * handlers meet in change, most of them by way of edit, so there is one path by which values are
 * written. The component keeps no copy of the values: what the fields show is read from the shared
 * workflow.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, inject } from '@angular/core';
import { SelectComponent } from '../../../kit/select/select';
import { WORKFLOW_CATEGORIES } from '../../../services/workflow-categories';
import { WorkflowEditing } from '../editing/workflow-editing';
import { KeptTextDirective } from '../step-editors/team/kept-text';
const MODES = [
    { value: 'SEQUENTIAL', label: 'Sequential' },
    { value: 'PARALLEL', label: 'Parallel' },
    { value: 'DAG', label: 'DAG' },
];
/** Edits the workflow itself, for hosts of the canvas that have no fields for it. */
let WorkflowSettingsComponent = class WorkflowSettingsComponent {
    editing = inject(WorkflowEditing);
    /**
     * The service's own accessor, not a copy, so the form follows changes that are made elsewhere
     * too.
     */
    workflow = this.editing.workflow;
    /**
     * Each key has three uses: the template reads model[key], setText writes it, and the label
     * carries it as a CSS class, so renaming one touches the stylesheet as well.
     */
    texts = [
        { key: 'name', label: 'Workflow name' },
        { key: 'workflowVersion', label: 'Version' },
        { key: 'description', label: 'Description' },
    ];
    /**
     * The keys name flags within the workflow's notifications, which toggleNotice flips.
     */
    notices = [
        { key: 'onStart', label: 'Start' },
        { key: 'onSuccess', label: 'Success' },
        { key: 'onFailure', label: 'Failure' },
    ];
    modes = MODES;
    /** An imported workflow may have a category of its own. */
    categories = computed(() => {
        const own = this.workflow()?.category ?? '';
        // A Set keeps the order of arrival and drops doubles: with A and B known, an own category
        // C gives A, B, C, while B gives just A, B. Without the addition, the select would lack an
        // option for the value that the workflow holds.
        const names = new Set([...WORKFLOW_CATEGORIES, ...(own ? [own] : [])]);
        return Array.from(names, (name) => ({ value: name, label: name }));
    });
    /**
     * Merges at the top level, so a nested object in the changes would replace the whole one.
     * Single notices therefore go through toggleNotice.
     */
    edit(changes) {
        this.change((workflow) => Object.assign(workflow, changes));
    }
    setText(key, text) {
        this.edit({ [key]: text });
    }
    /** An empty field is on its way to another number. */
    setTimeout(minutes) {
        // An empty number field yields NaN, which fails both comparisons, so the last valid
        // timeout stays. Rounding comes after the check: 1.5 becomes 2, but 0.6 is refused rather
        // than rounded up to 1, and so is 1440.4.
        if (minutes >= 1 && minutes <= 1440)
            this.edit({ timeoutMinutes: Math.round(minutes) });
    }
    toggleNotice(key) {
        // Reads the flag from the workflow passed to the callback, so it flips the value held
        // there and not one remembered from drawing.
        this.change(({ notifications }) => (notifications[key] = !notifications[key]));
    }
    /**
     * The callback has to change the object it is given. What it returns carries no meaning: edit
     * returns the workflow, toggleNotice a boolean.
     */
    change(change) {
        this.editing.edit(change);
    }
};
// In the template, "$event &&" drops an empty choice of a select, so neither the category nor the
// execution mode can be emptied here.
WorkflowSettingsComponent = __decorate([
    Component({
        selector: 'qx-workflow-settings',
        imports: [KeptTextDirective, SelectComponent],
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
        <span>Notify:</span>
        @for (notice of notices; track notice.key) {
          <label class="qx-choice">
            <input
              type="checkbox"
              [checked]="model.notifications[notice.key]"
              (change)="toggleNotice(notice.key)"
            />
            {{ notice.label }}
          </label>
        }
      </div>
    }
  `,
        styleUrl: './workflow-settings.css',
    })
], WorkflowSettingsComponent);
export { WorkflowSettingsComponent };
