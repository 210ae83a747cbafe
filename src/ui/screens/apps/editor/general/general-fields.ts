/*
 * Offers the choices for an app's workflow, category and preview, and writes what the user picks
 * into the draft that `OpenApp` holds. The choices that depend on the draft or the two stores are
 * computed signals, so they follow when either changes. Changes go the other way through `set`,
 * which hands them to `OpenApp.edit` as undoable steps. From here the user goes back to the list
 * of apps or, once `AppSaving` finds the general part valid, on to the form.
 */
import { Component, computed, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';

import type { AppDefinition } from '#shared/records/app';

import { IconComponent } from '../../../../kit/icon/icon';
import { BeginsHereDirective } from '../../../../kit/keyboard/begins-here';
import { SelectComponent } from '../../../../kit/select/select';
import { AppStore } from '../../../../services/app-store';
import { WorkflowStore } from '../../../../services/workflow-store';
import type { AppDraft } from '../app-draft';
import { AppSaving } from '../app-saving';
import { OpenApp } from '../open-app';

const PREVIEW_MODES: readonly {
  readonly value: AppDefinition['previewMode'];
  readonly label: string;
  readonly hint: string;
}[] = [
  {
    value: 'default',
    label: 'Default — runs list',
    hint: 'Earlier runs stand beside the form, with what came of each.',
  },
  {
    value: 'none',
    label: 'None — form only',
    hint: 'The form stands alone. Results are in the run history.',
  },
  {
    value: 'result',
    label: 'Workflow result',
    hint: 'What the workflow writes shows beside the form as soon as it is done.',
  },
];
const PREVIEW_FORMATS: readonly {
  readonly value: AppDefinition['previewFormat'];
  readonly label: string;
}[] = [
  { value: 'auto', label: 'Auto-detect' },
  { value: 'html', label: 'HTML' },
  { value: 'markdown', label: 'Markdown' },
  { value: 'text', label: 'Plain text' },
  { value: 'json', label: 'JSON' },
];

/** What the app is called, what it runs, and how its result is shown. */
@Component({
  selector: 'qx-general-fields',
  imports: [BeginsHereDirective, IconComponent, RouterLink, SelectComponent],
  templateUrl: './general-fields.html',
  styleUrl: './general-fields.css',
})
export class GeneralFieldsComponent {
  protected readonly open = inject(OpenApp);
  protected readonly saving = inject(AppSaving);
  private readonly store = inject(AppStore);
  private readonly workflows = inject(WorkflowStore);
  private readonly router = inject(Router);

  /**
   * The hints are left out of the options; `previewHint` looks up the one for the mode in the
   * draft.
   */
  protected readonly previewModes = PREVIEW_MODES.map(({ value, label }) => ({ value, label }));
  protected readonly previewFormats = PREVIEW_FORMATS;
  /**
   * Undefined while no app is open, as no mode matches then.
   */
  protected readonly previewHint = computed(
    () => PREVIEW_MODES.find(({ value }) => value === this.open.draft()?.previewMode)?.hint,
  );
  /** One that is disabled stays, but nobody can choose it anew. */
  protected readonly workflowOptions = computed(() => {
    // With A enabled and B disabled, a draft on B is offered "A" and "B (disabled)". Once the
    // draft changes to A, B drops out of the list.
    const chosen = this.open.draft()?.workflowId;
    return this.workflows
      .workflows()
      .filter(({ id, enabled }) => enabled || id === chosen)
      .map(({ id, name, enabled }) => ({
        value: id,
        label: enabled ? name : `${name} (disabled)`,
      }));
  });
  /**
   * Null stands first as a real choice, so a category can be taken away again.
   */
  protected readonly categoryOptions = computed(() => [
    { value: null, label: 'Uncategorised' },
    ...this.store.categories().map(({ id, name }) => ({ value: id, label: name })),
  ]);

  /**
   * Values passed together become one undo step. `void` drops what `Object.assign` returns, so the
   * callback gives nothing back to `edit`.
   */
  protected set(values: Partial<AppDraft>): void {
    this.open.edit((draft) => void Object.assign(draft, values));
  }

  protected leave(): void {
    void this.router.navigateByUrl('/apps');
  }

  protected next(): void {
    if (this.saving.isGeneralValid()) this.open.place.set('form');
  }
}
