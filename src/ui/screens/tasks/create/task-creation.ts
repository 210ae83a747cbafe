import { Injectable, computed, inject, signal } from '@angular/core';

import type { RecentFolder } from '#shared/records/workspace';

import { AiAvailabilityService } from '../../../services/ai-availability';
import { failureText } from '../../../services/failure-text';
import { TaskStore } from '../../../services/task-store';
import { WorkflowStore } from '../../../services/workflow-store';
import { RecentFolders } from '../folders/recent-folders';
import { rowKey } from '../list/task-row';
import { storedTimes } from '../schedules/schedule-rules';
import { ScheduleStore } from '../schedules/schedule-store';
import { type FieldErrors, scheduleErrors, withoutErrorsOf } from '../schedules/schedule-errors';
import { nameFrom } from './name-from';
import { type CreationForm, TaskDraft } from './task-draft';

/** The form that makes tasks and schedules. What was typed stays until it became one. */
@Injectable()
export class TaskCreation {
  private readonly tasks = inject(TaskStore);
  private readonly schedules = inject(ScheduleStore);
  private readonly workflows = inject(WorkflowStore);
  private readonly folders = inject(RecentFolders);
  private readonly availability = inject(AiAvailabilityService);
  private readonly draft = inject(TaskDraft);

  readonly showCreate = this.draft.isOpen;
  readonly createType = this.draft.createType;
  readonly submitting = signal(false);
  readonly error = signal('');
  readonly fieldErrors = signal<FieldErrors>({});
  private readonly form = this.draft.form;
  readonly values = this.form.asReadonly();

  /** Without a workflow an agent carries out the prompt. */
  readonly requiresAiAgent = computed(() => {
    const workflowId = this.values().workflowId.trim();
    const workflow = this.workflows.workflows().find(({ id }) => id === workflowId);
    return workflow?.requiresAi ?? true;
  });
  readonly blockedOnAiAgent = computed(
    () => this.requiresAiAgent() && this.availability.isKnownUnconfigured(),
  );

  constructor() {
    this.draft.startVisit();
  }

  /** Takes what the user changed, and takes back what was wrong with it. */
  set(changes: Partial<CreationForm>): void {
    this.form.update((form) => ({ ...form, ...changes }));
    this.fieldErrors.update((errors) => withoutErrorsOf(changes, errors));
  }

  /** Makes it the prompt, behind what stands there, and its first line the name. */
  takeLongText(text: string): void {
    const { name, prompt } = this.values();
    this.set({
      name: name.trim() ? name : nameFrom(text),
      prompt: [prompt.trimEnd(), text].filter(Boolean).join('\n\n'),
    });
  }

  async forgetFolder(folder: RecentFolder): Promise<void> {
    const isForgotten = await this.folders.remove(folder);
    if (isForgotten && this.values().workspaceRoot === folder.path) this.set({ workspaceRoot: '' });
  }

  /**
   * Creates what the form says. `expandedPrompt` gives the prompt with all that it refers to.
   * Answers the key under which the list shows it, or nothing when there is something to correct.
   */
  async create(expandedPrompt: () => Promise<string>): Promise<string | undefined> {
    // Before anything is waited for: a second click would make a second task.
    if (this.submitting()) return undefined;
    this.error.set('');
    this.fieldErrors.set(this.findErrors());
    if (Object.keys(this.fieldErrors()).length > 0) return undefined;
    this.submitting.set(true);
    try {
      if (this.requiresAiAgent() && !(await this.availability.ensureConfigured())) {
        return undefined;
      }
      const prompt = await expandedPrompt();
      const key =
        this.createType() === 'scheduled'
          ? await this.createSchedule(prompt)
          : await this.createTask(prompt);
      this.showCreate.set(false);
      return key;
    } catch (error) {
      this.error.set(failureText(error, 'The task could not be created. Try again.'));
      return undefined;
    } finally {
      this.submitting.set(false);
    }
  }

  private findErrors(): FieldErrors {
    const form = this.values();
    const name = form.name.trim() ? {} : { name: 'Enter a task name.' };
    if (this.createType() === 'normal') return name;
    return {
      ...name,
      ...scheduleErrors(form, {
        workflowId: 'Choose the workflow this schedule should run.',
        timezone: 'Enter a timezone.',
        customCron: 'Enter a custom cron expression.',
      }),
    };
  }

  private async createTask(prompt: string): Promise<string> {
    const { name, workflowId, attachments, selectedProjects, approvalMode } = this.values();
    const input = {
      ...(selectedProjects.length > 0 && { selectedProjects }),
      ...(approvalMode && { approvalMode }),
    };
    const { id } = await this.tasks.create({
      name: name.trim(),
      workflowId,
      prompt: prompt || undefined,
      ...this.choices(),
      attachments: [...attachments],
      input: Object.keys(input).length > 0 ? input : undefined,
    });
    this.set({ name: '', prompt: '', attachments: [], selectedProjects: [] });
    // The task is made, whatever becomes of the list of folders.
    await this.folders.load().catch(() => undefined);
    return rowKey(id, false);
  }

  private async createSchedule(prompt: string): Promise<string> {
    const form = this.values();
    const { id } = await this.schedules.create({
      name: form.name.trim(),
      workflowId: form.workflowId,
      ...storedTimes(form),
      prompt,
      ...this.choices(),
      attachments: [...form.attachments],
      approvalMode: form.approvalMode,
    });
    this.set({ name: '', prompt: '', attachments: [] });
    return rowKey(id, true);
  }

  /** What may be left to the main process. */
  private choices() {
    const { providerId, model, workspaceRoot } = this.values();
    return {
      providerId: providerId ?? undefined,
      model: model ?? undefined,
      workspaceRoot: workspaceRoot || undefined,
    };
  }
}
