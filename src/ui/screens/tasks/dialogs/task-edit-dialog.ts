/*
 * Edits the name, workflow, prompt and model of a task, and can run it again in the same go.
 * Changes gather in one form signal, and save checks them, builds a patch and hands it to the
 * store. For a retry, StartOver is asked before anything is stored, so declining leaves both the
 * task and the form as they are. The dialog closes with a result that tells its opener which of
 * the two happened, or with null when cancelled.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal, viewChild } from '@angular/core';

import type { Task } from '#shared/records/task';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { failureText } from '../../../services/failure-text';
import { TaskStore } from '../../../services/task-store';
import { WorkflowStore } from '../../../services/workflow-store';
import { StartOver } from './start-over';
import { NameFieldComponent } from '../fields/name-field';
import { PromptFieldComponent } from '../fields/prompt-field';

/**
 * The prompt has no entry, since a task may be saved without one.
 */
type EditErrors = Partial<Record<'name' | 'workflowId', string>>;

/** Changes what a task does. It closes with "saved", or with "retried" when the task runs again. */
@Component({
  selector: 'qx-task-edit-dialog',
  imports: [
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    NameFieldComponent,
    PromptFieldComponent,
    SelectComponent,
  ],
  host: { class: 'qx-dialog' },
  template: `
    <header class="qx-dialog-header">
      <div>
        <h2>Edit Task</h2>
        <p>{{ task.name }}</p>
      </div>
      <button qxIconButton="x" label="Close dialog" (click)="cancel()"></button>
    </header>
    <div class="qx-dialog-body form">
      <qx-name-field
        [name]="form().name"
        [error]="fieldErrors().name"
        (nameChange)="set({ name: $event })"
      />
      <div class="qx-field">
        <span class="qx-label">Workflow</span>
        <qx-select
          ariaLabel="Workflow"
          placeholder="Select a workflow"
          [options]="workflowOptions()"
          [value]="form().workflowId"
          [invalid]="!!fieldErrors().workflowId"
          (valueChange)="set({ workflowId: $event ?? '' })"
        />
        <qx-field-error [message]="fieldErrors().workflowId ?? ''" />
      </div>
      <qx-prompt-field
        label="Requirement / Prompt"
        placeholder="Describe what should be implemented…"
        [parts]="form()"
        [takesFiles]="false"
        (changed)="set($event)"
      />
    </div>
    <footer class="qx-dialog-footer">
      @if (error()) {
        <p class="qx-field-error" role="alert"><qx-icon name="alert" [size]="14" />{{ error() }}</p>
      }
      <button type="button" class="qx-button qx-button-ghost" (click)="cancel()">Cancel</button>
      <button
        type="button"
        class="qx-button"
        [attr.aria-disabled]="busy() !== null"
        (click)="save(false)"
      >
        {{ busy() === 'save' ? 'Saving…' : 'Save Changes' }}
      </button>
      <button
        type="button"
        class="qx-button qx-button-primary"
        [attr.aria-disabled]="busy() !== null"
        (click)="save(true)"
      >
        <qx-icon name="retry" [size]="14" />
        {{ busy() === 'retry' ? 'Saving & retrying…' : 'Save & Retry' }}
      </button>
    </footer>
  `,
  styleUrl: './form-dialog.css',
})
export class TaskEditDialogComponent {
  protected readonly task = inject<Task>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<'saved' | 'retried' | null>>(DialogRef);
  private readonly startOver = inject(StartOver);
  private readonly store = inject(TaskStore);
  private readonly workflows = inject(WorkflowStore);
  private readonly prompt = viewChild.required(PromptFieldComponent);

  /**
   * A missing prompt is shown as an empty text, and save turns an empty text back into null.
   */
  protected readonly form = signal({
    name: this.task.name,
    workflowId: this.task.workflowId,
    prompt: this.task.prompt ?? '',
    providerId: this.task.providerId,
    model: this.task.model,
  });
  /**
   * Says which button started the work, so that one alone changes its text, while any value other
   * than null blocks both.
   */
  protected readonly busy = signal<'save' | 'retry' | null>(null);
  protected readonly error = signal('');
  protected readonly fieldErrors = signal<EditErrors>({});
  protected readonly workflowOptions = computed(() =>
    this.workflows.workflows().map(({ id, name }) => ({ value: id, label: name })),
  );

  constructor() {
    // Loads workflows only when the store has none yet. If that fails, the error is dropped and
    // the select stays without options, but the rest of the form can still be used.
    if (this.workflows.workflows().length === 0) this.workflows.load().catch(() => undefined);
  }

  protected set(changes: Partial<ReturnType<typeof this.form>>): void {
    this.form.update((form) => ({ ...form, ...changes }));
    // Drops the errors of the fields that were just changed, whatever their new value: choosing a
    // workflow removes its message and keeps the one about the name. The next save checks all of
    // them again.
    this.fieldErrors.update((errors) =>
      Object.fromEntries(Object.entries(errors).filter(([field]) => !(field in changes))),
    );
  }

  protected cancel(): void {
    this.dialog.close(null);
  }

  protected async save(retry: boolean): Promise<void> {
    // Needed although the buttons look disabled, because aria-disabled does not stop a click.
    if (this.busy()) return;
    // Taken before any waiting, so the name, workflow and model that were checked are the ones
    // stored, even if the form changes while a question is open.
    const { name, workflowId, providerId, model } = this.form();
    // Replaces the errors of the last try as a whole; a field that is filled adds no key, so an
    // empty object means that the form may be sent.
    this.fieldErrors.set({
      ...(!name.trim() && { name: 'Enter a task name.' }),
      ...(!workflowId && { workflowId: 'Select a workflow.' }),
    });
    if (Object.keys(this.fieldErrors()).length > 0) return;
    this.busy.set(retry ? 'retry' : 'save');
    this.error.set('');
    try {
      // No status is passed, so the user is asked only if files or commits would be lost, not
      // because a finished task repeats its steps. On a no, both buttons are freed and the dialog
      // stays open. A failure of the check itself lands in the catch below.
      if (retry && !(await this.startOver.isSure({ id: this.task.id }))) return this.busy.set(null);
      // Expanding trims the text, so a prompt of spaces only becomes empty and then null.
      const prompt = (await this.prompt().expandedPrompt()) || null;
      const patch = { name: name.trim(), workflowId, prompt, providerId, model };
      // A retry goes to the store as one call with the patch, so the dialog has a single promise
      // to wait for and a single failure to show.
      if (retry) await this.store.updateAndRetry(this.task.id, patch);
      else await this.store.update(this.task.id, patch);
      this.dialog.close(retry ? 'retried' : 'saved');
    } catch (error) {
      // Covers the check, the expansion and the store call alike. The form is left alone, so the
      // user can try again without typing anything anew.
      this.error.set(failureText(error, 'The task could not be saved. Try again.'));
      this.busy.set(null);
    }
  }
}
