/*
 * The form that creates a task or a schedule of tasks. Its values, errors and submitting state
 * live in TaskCreation; the form adds the choice of workflow, the labels and the handling of
 * focus. Submitting hands over a function that expands the prompt, then either emits the key of
 * what was created or moves the focus to the first invalid field. While the form is open it holds
 * on to the element that had the focus before, and gives the focus back when it is destroyed.
 */
import { Dialog } from '@angular/cdk/dialog';
import {
  Component,
  DestroyRef,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  output,
  viewChild,
} from '@angular/core';
import { RouterLink } from '@angular/router';

import type { AppDefinition } from '#shared/records/app';

import { IconComponent } from '../../../kit/icon/icon';
import { formatShortcutLabel } from '../../../kit/keyboard/platform';
import { SelectComponent } from '../../../kit/select/select';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { TabDirective, TabsDirective } from '../../../kit/tabs/tabs';
import { AppStore } from '../../../services/app-store';
import { WorkflowStore } from '../../../services/workflow-store';
import { openAppRunDialog } from '../../apps/run/open-app-run-dialog';
import { NameFieldComponent } from '../fields/name-field';
import { PromptFieldComponent } from '../fields/prompt-field';
import { ProjectFolderComponent } from '../folders/project-folder';
import { ScheduleTimesComponent } from '../schedules/schedule-times';
import { ProjectsToProcessComponent } from './projects-to-process';
import { TaskCreation } from './task-creation';
import { workflowOptions } from './workflow-options';

/** Where a wish becomes a task, or a schedule of tasks. Enter in its name is enough. */
@Component({
  selector: 'qx-task-creation',
  imports: [
    FieldErrorComponent,
    IconComponent,
    NameFieldComponent,
    ProjectFolderComponent,
    ProjectsToProcessComponent,
    PromptFieldComponent,
    RouterLink,
    ScheduleTimesComponent,
    SelectComponent,
    TabDirective,
    TabsDirective,
  ],
  host: {
    class: 'qx-card',
    '(keydown.control.enter)': 'submit($event)',
    '(keydown.meta.enter)': 'submit($event)',
    '(keydown.escape)': 'creation.showCreate.set(false)',
  },
  templateUrl: './task-creation-form.html',
  styleUrl: './task-creation-form.css',
})
export class TaskCreationFormComponent {
  protected readonly creation = inject(TaskCreation);
  private readonly workflows = inject(WorkflowStore);
  private readonly apps = inject(AppStore);
  private readonly dialog = inject(Dialog);
  private readonly injector = inject(Injector);
  /**
   * Used to scroll the surrounding page and to find invalid fields, wherever in the form they are.
   */
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /** The key of what was created. */
  readonly created = output<string>();

  private readonly nameField = viewChild.required(NameFieldComponent);
  private readonly prompt = viewChild.required(PromptFieldComponent);

  protected readonly values = this.creation.values;
  protected readonly errors = this.creation.fieldErrors;
  protected readonly isScheduled = computed(() => this.creation.createType() === 'scheduled');
  /**
   * A schedule needs a workflow, so running the prompt directly is offered only for a single task.
   * Its empty value is what the app lookup below treats as no workflow.
   */
  protected readonly options = computed(() => {
    const options = workflowOptions(this.workflows.workflows());
    const direct = { value: '', label: 'Run my prompt directly' };
    return this.isScheduled() ? options : [direct, ...options];
  });
  /** Whose form gives the chosen workflow its values. */
  protected readonly app = computed(() => {
    // Picks the first enabled app for this workflow that has form fields. With no workflow chosen
    // the result is undefined, whatever the apps contain.
    const { workflowId } = this.values();
    const apps = this.apps.apps().filter((app) => app.enabled && app.workflowId === workflowId);
    return workflowId ? apps.find(({ formFields }) => formFields.length > 0) : undefined;
  });
  protected readonly submitLabel = computed(() => {
    if (this.creation.submitting()) return 'Creating…';
    return this.isScheduled() ? 'Add Scheduled Task' : 'Create & Queue';
  });
  protected readonly submitKeys = formatShortcutLabel('mod+Enter');

  constructor() {
    // Has to be read before the form takes the focus below; later it would be an element of the
    // form itself.
    const opener = document.activeElement;
    inject(DestroyRef).onDestroy(() => {
      // The active element can be null or something other than an HTML element, hence the check.
      // Focusing without scrolling leaves the page where the user has it.
      if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    });
    // The name field does not exist until the template has rendered, and reading the required view
    // child earlier would throw.
    afterNextRender(() => this.focus());
    // Without the apps only the offer to fill in a workflow's form is missing; the task can still
    // be created, so a failure is not reported.
    this.apps.load().catch(() => undefined);
  }

  protected async fillIn(app: AppDefinition): Promise<void> {
    await openAppRunDialog(this.dialog, app);
  }

  /** Begins with the name: what is typed next is the wish. */
  focus(): void {
    this.nameField().focus();
    // Brings the top of the page into view, if the form sits inside a main element.
    this.element.closest('main')?.scrollTo({ top: 0 });
  }

  protected async submit(event: Event): Promise<void> {
    // Keeps the browser from also handling the event, such as sending the form itself.
    event.preventDefault();
    // The prompt is passed as a function, so it is expanded when the creation calls for it and not
    // before.
    const key = await this.creation.create(() => this.prompt().expandedPrompt());
    // No key means nothing was created. The fields are marked invalid only by the next render, so
    // the focus waits for it. The injector is passed because the injection context is gone in an
    // event handler and after an await.
    if (key) this.created.emit(key);
    else afterNextRender(() => this.showFirstError(), { injector: this.injector });
  }

  private showFirstError(): void {
    // Takes the first marked field in document order, and does nothing when the failure belongs to
    // no field.
    this.element.querySelector<HTMLElement>('[aria-invalid=true]')?.focus();
  }
}
