/*
 * Takes a name, an instruction, a model and attachments, and sends them to the store to run the
 * task on in its workspace. All edits pass through one form signal by way of set, which also
 * clears the errors they answer. Sending checks the form, expands the prompt, calls the store and
 * closes the dialog. A failure at any of these waits leaves the dialog open with its text, ready
 * for another try.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject, signal, viewChild } from '@angular/core';

import type { Attachment } from '#shared/records/attachment';
import type { Task } from '#shared/records/task';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { failureText } from '../../../services/failure-text';
import { TaskStore } from '../../../services/task-store';
import { NameFieldComponent } from '../fields/name-field';
import { PromptFieldComponent } from '../fields/prompt-field';

type ContinueErrors = Partial<Record<'name' | 'prompt', string>>;

/** Gives a task that has ended its next instruction. It closes with "continued" once that runs. */
@Component({
  selector: 'qx-task-continue-dialog',
  imports: [IconButtonComponent, IconComponent, NameFieldComponent, PromptFieldComponent],
  host: {
    class: 'qx-dialog',
    '(keydown.control.enter)': 'continue()',
    '(keydown.meta.enter)': 'continue()',
  },
  template: `
    <header class="qx-dialog-header">
      <div>
        <p>Workflow continuation</p>
        <h2>Continue Task</h2>
        <p>{{ task.name }}</p>
      </div>
      <button qxIconButton="x" label="Close" (click)="cancel()"></button>
    </header>
    <div class="qx-dialog-body form">
      <qx-name-field
        [name]="form().name"
        [error]="fieldErrors().name"
        (nameChange)="set({ name: $event })"
      />
      <qx-prompt-field
        label="Next instruction"
        placeholder="Describe the next change to apply in this same workspace..."
        [rows]="5"
        [parts]="form()"
        [error]="fieldErrors().prompt"
        (changed)="set($event)"
      >
        <p class="qx-hint">
          Runs the same workflow again and keeps the current workspace, files, repositories, and
          history.
        </p>
      </qx-prompt-field>
    </div>
    <footer class="qx-dialog-footer">
      @if (error()) {
        <p class="qx-field-error" role="alert"><qx-icon name="alert" [size]="14" />{{ error() }}</p>
      }
      <button type="button" class="qx-button qx-button-ghost" (click)="cancel()">Cancel</button>
      <button
        type="button"
        class="qx-button qx-button-primary"
        [attr.aria-disabled]="busy()"
        (click)="continue()"
      >
        <qx-icon name="play" [size]="14" />
        {{ busy() ? 'Continuing...' : 'Continue in Workspace' }}
      </button>
    </footer>
  `,
  styleUrl: './form-dialog.css',
})
export class TaskContinueDialogComponent {
  protected readonly task = inject<Task>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<'continued' | null>>(DialogRef);
  private readonly store = inject(TaskStore);
  private readonly prompt = viewChild.required(PromptFieldComponent);

  /**
   * Name, provider and model start from the task, but the prompt starts empty, since it is a new
   * instruction and not an edit of the old one.
   */
  protected readonly form = signal({
    name: this.task.name,
    prompt: '',
    providerId: this.task.providerId,
    model: this.task.model,
    attachments: [] as readonly Attachment[],
  });
  protected readonly busy = signal(false);
  protected readonly error = signal('');
  protected readonly fieldErrors = signal<ContinueErrors>({});

  /**
   * The prompt field sends partial changes, such as { model: 'x' }, and the rest of the form is
   * kept. Errors are cleared by the presence of a key, not its value, so emptying the name clears
   * its error too, until the next try checks it again.
   */
  protected set(changes: Partial<ReturnType<typeof this.form>>): void {
    this.form.update((form) => ({ ...form, ...changes }));
    if ('name' in changes) this.clearError('name');
    if ('prompt' in changes) this.clearError('prompt');
  }

  protected cancel(): void {
    this.dialog.close(null);
  }

  protected async continue(): Promise<void> {
    // The button is marked by aria-disabled, which does not stop clicks, and the keyboard shortcut
    // does not go through the button at all. This line is what keeps a second request from
    // starting.
    if (this.busy()) return;
    const { name, prompt, providerId, model } = this.form();
    // A filled field yields false, and spreading false adds nothing, so the number of keys is the
    // number of errors. Both fields are checked at once, and the user sees both messages.
    const errors: ContinueErrors = {
      ...(!name.trim() && { name: 'Enter a task name.' }),
      ...(!prompt.trim() && { prompt: 'Enter the next instruction.' }),
    };
    this.fieldErrors.set(errors);
    if (Object.keys(errors).length > 0) return;
    this.busy.set(true);
    this.error.set('');
    try {
      // The check above looks at the text as typed, while the task gets the expanded one.
      // Attachments are read from the form after this wait, the other values before it.
      const expanded = await this.prompt().expandedPrompt();
      await this.store.continueTask(this.task.id, {
        name: name.trim(),
        prompt: expanded,
        providerId,
        model,
        attachments: [...this.form().attachments],
      });
      this.dialog.close('continued');
    } catch (error) {
      this.error.set(failureText(error, 'The task could not be continued. Try again.'));
      // Released only on failure. After a success the dialog closes while still busy, so nothing
      // can be sent twice.
      this.busy.set(false);
    }
  }

  /** The last correction also takes back what was said about the whole form. */
  private clearError(field: keyof ContinueErrors): void {
    // The computed key takes the corrected field out and the rest is kept: with both errors shown,
    // correcting the name leaves { prompt }. After a failed request no field error is left, so the
    // next edit of name or prompt also removes the message in the footer.
    this.fieldErrors.update(({ [field]: _corrected, ...errors }) => errors);
    if (Object.keys(this.fieldErrors()).length === 0) this.error.set('');
  }
}
