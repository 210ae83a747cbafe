/*
 * Edits a stored schedule, or prepares a copy of it, in one form held as a signal. The schedule
 * from the dialog data is turned into form values once; fields then send partial changes through
 * `set`. Submitting checks the form, waits for the expanded prompt, converts the choices back to a
 * stored type and cron expression, and calls the schedule store. The dialog closes only when that
 * succeeds; otherwise the form stays with an error.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal, viewChild } from '@angular/core';

import type { Schedule } from '#shared/records/schedule';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { SelectComponent } from '../../../kit/select/select';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { failureText } from '../../../services/failure-text';
import { WorkflowStore } from '../../../services/workflow-store';
import { TaskCreation } from '../create/task-creation';
import { workflowOptions } from '../create/workflow-options';
import { NameFieldComponent } from '../fields/name-field';
import { PromptFieldComponent, type PromptParts } from '../fields/prompt-field';
import { ProjectFolderComponent } from '../folders/project-folder';
import { type FieldErrors, scheduleErrors, withoutErrorsOf } from './schedule-errors';
import { type ScheduleTimes, describe, storedTimes, timesOf } from './schedule-rules';
import { ScheduleStore } from './schedule-store';
import { ScheduleTimesComponent } from './schedule-times';

/**
 * The whole form as the fields see it. An empty `workspaceRoot` stands for no folder, where the
 * stored schedule has null.
 */
interface ScheduleForm extends ScheduleTimes, PromptParts {
  readonly name: string;
  readonly workflowId: string;
  readonly workspaceRoot: string;
}

/** Changes a schedule, or makes another one like it. */
@Component({
  selector: 'qx-schedule-dialog',
  imports: [
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    NameFieldComponent,
    ProjectFolderComponent,
    PromptFieldComponent,
    ScheduleTimesComponent,
    SelectComponent,
  ],
  host: { class: 'qx-dialog qx-dialog-large' },
  templateUrl: './schedule-dialog.html',
  styleUrl: '../dialogs/form-dialog.css',
})
export class ScheduleDialogComponent {
  /**
   * Has to stand before `isEdit`, `source` and `form`, since fields are initialised from top to
   * bottom and those read it.
   */
  private readonly data = inject<{ mode: 'edit' | 'copy'; schedule: Schedule }>(DIALOG_DATA);
  private readonly dialog = inject(DialogRef);
  private readonly store = inject(ScheduleStore);
  private readonly workflows = inject(WorkflowStore);
  protected readonly creation = inject(TaskCreation);
  private readonly prompt = viewChild.required(PromptFieldComponent);

  protected readonly isEdit = this.data.mode === 'edit';
  protected readonly source = this.data.schedule;
  /**
   * Taken from the stored schedule, not from the form, so it keeps describing the old times while
   * the user edits.
   */
  protected readonly sourceTimes = describe(this.source.scheduleType, this.source.cronExpression);
  protected readonly form = signal(this.formFromSchedule(this.source));
  protected readonly fieldErrors = signal<FieldErrors>({});
  protected readonly error = signal('');
  protected readonly submitting = signal(false);
  protected readonly options = computed(() => workflowOptions(this.workflows.workflows()));

  /**
   * Merges the change and drops the errors of just the fields it names. A new frequency also drops
   * those of `time` and `customCron`, which may no longer be on show.
   */
  protected set(changes: Partial<ScheduleForm>): void {
    this.form.update((form) => ({ ...form, ...changes }));
    this.fieldErrors.update((errors) => withoutErrorsOf(changes, errors));
  }

  protected async submitSchedule(): Promise<void> {
    // No wait lies between this check and `submitting.set(true)`, so a second submit cannot slip
    // in and save twice.
    if (this.submitting()) return;
    this.error.set('');
    this.fieldErrors.set(this.findErrors());
    if (Object.keys(this.fieldErrors()).length > 0) return;
    this.submitting.set(true);
    try {
      // `save` reads the form only after the prompt is expanded, so other fields changed during
      // that wait are still included.
      await this.save(await this.prompt().expandedPrompt());
      this.closeScheduleDialog();
    } catch (error) {
      this.error.set(failureText(error, 'The schedule could not be saved. Try again.'));
    } finally {
      this.submitting.set(false);
    }
  }

  protected closeScheduleDialog(): void {
    this.dialog.close();
  }

  private async save(prompt: string): Promise<void> {
    const form = this.form();
    const { workflowId, attachments, approvalMode, providerId, model, workspaceRoot } = form;
    // Passing the source lets a one-time schedule stay one. Its expression "0 9 21 12 *" is read
    // into the form as CUSTOM, and if it is unchanged `storedTimes` gives ONE_TIME again, for a
    // copy too.
    const common = {
      name: form.name.trim(),
      workflowId,
      ...storedTimes(form, this.source),
      prompt,
      attachments: [...attachments],
      approvalMode,
    };
    if (this.isEdit) {
      // An update sends null for an empty choice, so the patch names it explicitly. `create` below
      // passes undefined instead.
      const choices = { providerId, model, workspaceRoot: workspaceRoot || null };
      await this.store.update(this.source.id, { ...common, ...choices });
    } else {
      await this.store.create({
        ...common,
        providerId: providerId ?? undefined,
        model: model ?? undefined,
        workspaceRoot: workspaceRoot || undefined,
      });
    }
  }

  private findErrors(): FieldErrors {
    const form = this.form();
    // Spreading `false` adds no key, so an error has a key only when it applies. `submitSchedule`
    // relies on that when it counts the keys.
    return {
      ...(!form.name.trim() && { name: 'Enter a clear name for this scheduled task.' }),
      ...scheduleErrors(form, {
        workflowId: 'Select the workflow this schedule should run.',
        timezone: 'Enter a timezone such as Asia/Riyadh.',
        customCron: 'Enter a cron expression before creating the schedule.',
      }),
    };
  }

  private formFromSchedule(schedule: Schedule): ScheduleForm {
    const { name, workflowId, workspaceRoot, prompt, providerId, model } = schedule;
    return {
      ...timesOf(schedule),
      name: this.data.mode === 'copy' ? copyScheduleName(name) : name,
      workflowId,
      workspaceRoot: workspaceRoot ?? '',
      prompt: prompt ?? '',
      providerId,
      model,
      approvalMode: schedule.approvalMode,
      attachments: schedule.attachments,
    };
  }
}

/** "Report" gives "Report (copy)", and that "Report (copy 2)". */
export function copyScheduleName(name: string): string {
  // "Report" does not match, so `original` falls back to the name. "Report (copy)" gives "Report"
  // and no number, counted as 1, hence "(copy 2)"; "Report (copy 2)" gives "(copy 3)". Only the
  // last suffix is taken off, and the `s` flag lets a name contain line breaks.
  const [, original = name, number] = /^(.*) \(copy(?: (\d+))?\)$/s.exec(name) ?? [];
  // A match is always shorter than the name, so equality means there was no copy suffix.
  if (original === name) return `${name} (copy)`;
  return `${original} (copy ${Number(number ?? 1) + 1})`;
}
