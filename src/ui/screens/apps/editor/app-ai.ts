/*
 * Lets a model write the form, change the form, or change the form together with the app's
 * settings. Each way notes the visit, makes sure that AI is configured, waits for a dialog, and
 * hands the answer to `take`, which merges it into the draft. The state lives in OpenApp; the
 * store only carries the requests, and nothing is saved here. The two update ways first turn the
 * draft back into records, because that is the shape in which the model gets the current state.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject } from '@angular/core';

import type { AppDefinition, AppFormDefinition } from '#shared/records/app';

import { openAiUpdateDialog } from '../../../kit/ai-questions/open-ai-dialogs';
import { AiAvailabilityService } from '../../../services/ai-availability';
import { AppStore } from '../../../services/app-store';
import { ToastService } from '../../../services/toast';
import { openFormGenerateDialog } from '../drafting/open-form-generate-dialog';
import { type AppDraft, editableForm } from './app-draft';
import { OpenApp } from './open-app';

const APP_UPDATE = {
  title: 'Update app with AI',
  subtitle: 'Refine the app configuration and fields while preserving the linked workflow.',
  placeholder:
    'e.g. Add a Priority select field, make description required, and update layout mode to stepper.',
  examples: [
    'Add a priority dropdown (Low, Medium, High) to the form',
    'Switch form layout to stepper wizard mode',
    'Make all text fields required and add helper text',
  ],
};
const FORM_UPDATE = {
  title: 'Edit form with AI',
  subtitle:
    'Describe the change. Existing stable IDs and workflow bindings are preserved unless you explicitly remove them.',
  placeholder:
    'e.g. Split contact and deployment fields into pages, add conditional validation, and include a review step.',
  examples: [
    'Add a review page before submission',
    'Show billing fields only when paid hosting is selected',
    'Turn the services list into an editable grid with validation',
  ],
};

/**
 * Has a model write or change what is open in the editor, from what stands there. Its answer is one
 * edit: the user looks at it, and saves it or takes it back.
 */
@Injectable()
export class AppAi {
  private readonly open = inject(OpenApp);
  private readonly store = inject(AppStore);
  private readonly availability = inject(AiAvailabilityService);
  private readonly dialog = inject(Dialog);
  private readonly toasts = inject(ToastService);

  async generateFormWithAi(): Promise<void> {
    // Read before the first `await`. Read later, it could already be the number of another app,
    // and `take` would put the answer there.
    const { visit } = this.open;
    if (!(await this.availability.ensureConfigured())) return;
    const form = await openFormGenerateDialog(this.dialog, this.store);
    if (!form) return;
    // A name or description that the user has typed stays: with "Offer" in the draft the model's
    // name is dropped, with an empty one it is used. An answer without a layout keeps the present
    // one.
    const isTaken = this.take(visit, (draft) => ({
      name: draft.name || form.name,
      description: draft.description || form.description,
      ...editableForm(form.fields, form.layout ?? draft.layout),
    }));
    if (!isTaken) return;
    this.toasts.success('Form Generated', `AI generated ${form.fields.length} form fields.`);
  }

  async updateFormWithAi(): Promise<void> {
    const { visit } = this.open;
    if (!(await this.availability.ensureConfigured())) return;
    // Built once, before the dialog opens, so every run in the dialog starts from the same form.
    const current = this.currentForm();
    const form = await openAiUpdateDialog(this.dialog, {
      ...FORM_UPDATE,
      run: (request, signal) => this.store.refineForm({ current, ...request }, signal),
    });
    // Only fields and layout are taken over. The form's name and description in the answer are
    // left aside, as the draft holds those of the app.
    if (!form || !this.take(visit, () => editableForm(form.fields, form.layout))) return;
    this.toasts.success(
      'Form Updated',
      'AI changes passed schema and health validation and are ready to review.',
    );
  }

  /** Both the settings and the form: the request may be about either. */
  async updateWithAi(): Promise<void> {
    const { visit } = this.open;
    if (!(await this.availability.ensureConfigured())) return;
    // Both records come from the same moment of the draft, so the two requests describe one state.
    const [currentApp, currentForm] = [this.currentApp(), this.currentForm()];
    const changed = await openAiUpdateDialog(this.dialog, {
      ...APP_UPDATE,
      // The same request goes to both calls at once. If either fails the whole run fails, so the
      // settings never change without the form or the other way round.
      run: (request, signal) =>
        Promise.all([
          this.store.refineApp({ current: currentApp, ...request }, signal),
          this.store.refineForm({ current: currentForm, ...request }, signal),
        ]),
    });
    if (!changed) return;
    const [app, form] = changed;
    // `workflowId` and `category` are not named here, so they keep the draft's values. Preview
    // settings that the answer leaves out stay as they are too.
    const isTaken = this.take(visit, (draft) => ({
      name: app.name,
      description: app.description,
      enabled: app.enabled,
      previewMode: app.previewMode ?? draft.previewMode,
      previewFormat: app.previewFormat ?? draft.previewFormat,
      ...editableForm(form.fields, form.layout),
    }));
    if (!isTaken) return;
    const advice = 'Look at the changes, then save them. The workflow stayed as it was.';
    this.toasts.success('App Updated by AI', advice);
  }

  /** Answers false when another app was opened meanwhile. */
  private take(visit: number, change: (draft: AppDraft) => Partial<AppDraft>): boolean {
    // The draft is read now and not when the dialog opened, so the change is laid over its latest
    // state.
    const draft = this.open.draft();
    if (!draft || visit !== this.open.visit) return false;
    // One `replace` with the whole merged draft makes the answer a single step for undo.
    this.open.editing.replace({ ...draft, ...change(draft) });
    // Shows the form, so that the user sees what has changed before saving it.
    this.open.place.set('form');
    return true;
  }

  /**
   * The draft as a form record. An app named "Offer" gives "Offer Form", a blank name gives
   * "Untitled Form", and without a draft the fields are an empty list.
   */
  private currentForm(): AppFormDefinition {
    const { name = '', description = '', fields = [], layout = null } = this.open.draft() ?? {};
    // The record type asks for both times, while the draft has only one text joined from two
    // stamps, so the current time fills them.
    const now = new Date().toISOString();
    return {
      id: this.open.formId ?? 'draft-form',
      name: `${name.trim() || 'Untitled'} Form`,
      description,
      fields,
      layout,
      enabled: true,
      createdAt: now,
      updatedAt: now,
    };
  }

  /**
   * The draft as an app record: `fields` becomes `formFields`, and `id` is added only for a stored
   * app. `layout` is left out because the form carries it, and `updatedAt` because the draft's
   * value joins two stamps and is no record's time.
   */
  private currentApp(): Partial<AppDefinition> {
    const {
      fields,
      layout: _layout,
      updatedAt: _updatedAt,
      ...settings
    } = this.open.draft() ?? ({} as Partial<AppDraft>);
    const id = this.open.selectedId();
    return { ...settings, ...(id && { id }), formId: this.open.formId, formFields: fields ?? [] };
  }
}
