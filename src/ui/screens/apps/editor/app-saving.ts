/*
 * Turns the open draft into a stored app with its form, and copies or deletes that app. Signals
 * derived from the draft and the form builder name the first obstacle to storing; save checks the
 * lock and the obstacles, then gives storeEdits one callback to read the stored state and one to
 * write the new one. The result goes back into OpenApp and AppOpening. Since the user can move to
 * another app during an await, the visit is captured beforehand and compared before that shared
 * state changes. A form is stored before the app that points to it, and removed after that app.
 */
import { Injectable, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import { inspectFormHealth } from '#shared/forms/health/inspect-form';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { AppStore } from '../../../services/app-store';
import { storeEdits } from '../../../services/editing/store-edits';
import { failureText } from '../../../services/failure-text';
import { ToastService } from '../../../services/toast';
import { type AppDraft, draftOf, storableForm } from './app-draft';
import { AppOpening, type StoredApp } from './app-opening';
import { FormBuilder } from './form-builder';
import { type EditorPlace, OpenApp } from './open-app';

const LOCKED =
  'This app was installed from the Marketplace with editing disabled by its publisher. Duplicate it to make changes.';

/** What an app lacks to be stored, and where the user adds it. */
interface Obstacle {
  readonly place: EditorPlace;
  readonly text: string;
}

/** Stores, copies and deletes the open app with its form. */
@Injectable()
export class AppSaving {
  private readonly open = inject(OpenApp);
  private readonly opening = inject(AppOpening);
  private readonly builder = inject(FormBuilder);
  private readonly store = inject(AppStore);
  private readonly router = inject(Router);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);

  /**
   * Also the guard against a second save: it is set before the first await and cleared in the
   * finally block, whatever the outcome.
   */
  readonly saving = signal(false);
  readonly saveError = signal('');
  /** A copy belongs to the user, whoever published its source. */
  readonly copy = () => this.store.duplicate(this.open.selectedId() ?? '');

  /**
   * The name is checked before the workflow. Without an open draft the name falls back to an empty
   * text, so the app counts as incomplete.
   */
  private readonly generalObstacle = computed((): Obstacle | undefined => {
    const { name = '', workflowId } = this.open.draft() ?? {};
    if (!name.trim()) return { place: 'general', text: 'Give the app a name.' };
    return workflowId
      ? undefined
      : { place: 'general', text: 'Choose the workflow that the app runs.' };
  });
  readonly isGeneralValid = computed(() => !this.generalObstacle());
  readonly isFormValid = computed(() => this.builder.fields().length > 0);
  /** The first thing that keeps the app from being stored. */
  readonly obstacle = computed((): Obstacle | undefined => {
    const general = this.generalObstacle();
    if (general) return general;
    if (!this.isFormValid()) return { place: 'form', text: 'Add a field to the form.' };
    const [issue] = this.builder.blockingIssues();
    return issue && { place: 'form', text: issue.message };
  });
  readonly canSave = computed(() => !this.obstacle());

  async save(): Promise<void> {
    const draft = this.open.draft();
    if (!draft || this.saving()) return;
    if (this.opening.sourceLock()?.locked) return this.toasts.error(LOCKED);
    if (this.showObstacle(draft)) return;

    // Both are read before the first await, because they may name another app by the time the
    // store has answered.
    const { visit } = this.open;
    const id = this.open.selectedId();
    const done = id ? 'Updated' : 'Created';
    this.saveError.set('');
    this.saving.set(true);
    try {
      // Starts as the known id, which is null for a new app; the write below replaces it with the
      // id that the store gave.
      let storedId = id;
      const stored = await storeEdits<AppDraft>(this.open.editing, this.confirmations, {
        moment: this.open.editing.moment(),
        known: this.opening.stored,
        // Yields null for a new app and for one that is no longer in the store; otherwise the
        // stored pair in the shape of a draft, comparable with what this page knew.
        read: async () => {
          const current = id ? await this.opening.readStored(id) : undefined;
          return current ? draftOf(current.app, current.form) : null;
        },
        write: async () => {
          const { app, form } = await this.write(draft, id, visit);
          storedId = app.id;
          return draftOf(app, form);
        },
      });
      // Without a stored draft there is nothing to announce or take over; saveError stays empty
      // and the finally block still ends the saving state.
      if (!stored) return;
      this.toasts.success(
        `App ${done}`,
        `"${stored.name}" has been ${done.toLowerCase()} successfully.`,
      );
      // The toast names the app and fits on any page, but the state below belongs to whichever app
      // is open now.
      if (visit !== this.open.visit) return;
      this.opening.stored = stored;
      this.open.selectedId.set(storedId);
      this.open.isNew.set(false);
      // True for an app that was just created. Its id is selected before the navigation, so
      // followRouteChange finds it open already and does not load it again. Replacing the address
      // keeps the one for a new app out of the history.
      if (storedId !== id) {
        this.open.place.set('general');
        await this.router.navigate(['/apps', storedId, 'edit'], { replaceUrl: true });
      }
    } catch (error) {
      const message = failureText(error, 'Try again.');
      if (visit === this.open.visit) this.saveError.set(message);
      this.toasts.error(`App Not ${done}`, message);
    } finally {
      this.saving.set(false);
    }
  }

  async deleteCurrent(): Promise<void> {
    const id = this.open.selectedId();
    if (!id) return;
    const agreed = await this.confirmations.confirm({
      title: 'Delete app?',
      message: `"${this.open.draft()?.name}" and its dedicated form will be permanently deleted. This cannot be undone.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!agreed) return;
    try {
      await this.store.remove(id);
    } catch (error) {
      return this.toasts.error('App Not Deleted', failureText(error, 'Try again.'));
    }
    this.open.noteDeleted();
    // The sharing check leaves out the app with this id, so it does not matter whether the store
    // still lists it. A form that another app uses yields no id and is kept.
    const { id: ownFormId } = this.ownForm(id);
    if (ownFormId) {
      // The app is already gone here, so a failure is a warning and the user still gets back to
      // the list.
      await this.store.removeForm(ownFormId).catch((error: unknown) => {
        this.toasts.warning('The form of the app is left', failureText(error, ''));
      });
    }
    await this.router.navigateByUrl('/apps');
  }

  /** Leads the user to what is missing, and says it. */
  showObstacle(draft: AppDraft): boolean {
    const [issue] = inspectFormHealth(draft.fields, draft.layout).filter(
      ({ severity }) => severity === 'error',
    );
    // A general obstacle comes first, then a form without fields. If the form has fields, the
    // obstacle stays undefined on purpose: a health issue then leads to its exact spot through
    // focusIssue, not just to the form.
    const obstacle = this.generalObstacle() ?? (this.isFormValid() ? undefined : this.obstacle());
    if (!obstacle && !issue) return false;
    this.toasts.warning('This app is not complete yet', obstacle?.text ?? issue?.message);
    if (obstacle) this.open.place.set(obstacle.place);
    else if (issue) this.builder.focusIssue(issue);
    return true;
  }

  /** The form first: an app can only point to one that is there. */
  private async write(draft: AppDraft, id: string | null, visit: number): Promise<StoredApp> {
    const name = draft.name.trim();
    const { workflowId, enabled, previewMode, previewFormat } = draft;
    const { fields, layout } = storableForm(draft);
    // With an id the existing form is updated, without one a new form is created. The catch block
    // below uses the same distinction to decide whether the form may be removed again.
    const ownForm = this.ownForm(id);
    const form = await this.store.upsertForm({
      ...ownForm,
      name: `${name} Form`,
      description: `Form for ${name}`,
      fields,
      layout,
      enabled: true,
    });
    try {
      const app = await this.store.upsert({
        ...(id && { id }),
        name,
        description: draft.description.trim(),
        workflowId,
        formId: form.id,
        formFields: fields,
        enabled,
        category: draft.category || null,
        previewMode,
        previewFormat,
        templateId: null,
      });
      if (visit === this.open.visit) this.open.formId = form.id;
      return { app, form };
    } catch (error) {
      // A form that was made for an app that never came to be would stay for good.
      if (!ownForm.id) await this.store.removeForm(form.id).catch(() => undefined);
      else if (visit === this.open.visit) this.opening.noteFormStored(form);
      throw error;
    }
  }

  /** None while another app uses the same form, as a copy does: that one stays as it is. */
  private ownForm(appId: string | null): { readonly id?: string } {
    // Example: A and its copy B both point to form F. Saving A finds B on F and returns no id, so
    // A gets a new form and B keeps F. Without a formId the result is empty too, even if other
    // apps have none either.
    const { formId } = this.open;
    const isShared = this.store.apps().some((app) => app.id !== appId && app.formId === formId);
    return formId && !isShared ? { id: formId } : {};
  }
}
