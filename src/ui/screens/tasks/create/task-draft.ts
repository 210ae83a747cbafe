import { Service, signal } from '@angular/core';

import type { Project } from '#shared/records/project';

import type { PromptParts } from '../fields/prompt-field';
import { type ScheduleTimes, defaultTimes } from '../schedules/schedule-rules';

export type ProjectToProcess = Pick<Project, 'id' | 'name' | 'workspaceRoot'>;

/** What the user wants done, and with what. */
export interface CreationForm extends ScheduleTimes, PromptParts {
  readonly name: string;
  /** Empty: a task runs the prompt itself. */
  readonly workflowId: string;
  readonly workspaceRoot: string;
  readonly selectedProjects: readonly ProjectToProcess[];
}

const emptyForm = (): CreationForm => ({
  ...defaultTimes(),
  name: '',
  workflowId: '',
  prompt: '',
  providerId: null,
  model: null,
  attachments: [],
  workspaceRoot: '',
  selectedProjects: [],
  approvalMode: null,
});

/**
 * What was typed for the next task. It stays while the user goes to another screen, as to add the
 * agent that the task needs.
 */
@Service()
export class TaskDraft {
  readonly isOpen = signal(false);
  readonly createType = signal<'normal' | 'scheduled'>('normal');
  readonly form = signal(emptyForm());

  /** Forgets the choices for the last task when the user comes back for something new. */
  startVisit(): void {
    const { name, prompt, attachments } = this.form();
    if (this.isOpen() || name || prompt || attachments.length > 0) return;
    this.createType.set('normal');
    this.form.set(emptyForm());
  }
}
