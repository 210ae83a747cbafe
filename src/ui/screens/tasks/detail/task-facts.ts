/*
 * Lists the facts of one task: status, retries, workflow, times, repository and prompt. All of it
 * is derived from the `task` input by computed signals, so an update of the task changes the list
 * without further calls. The workflow's name is the exception, as it needs the workflow store,
 * which the constructor asks to load.
 */
import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import { withoutLogin } from '#shared/git/remote-address';
import type { Task } from '#shared/records/task';
import { isRecord, parseJson } from '#shared/workflow/json-value';

import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { prettyJson } from '../../../kit/result/pretty-json';
import { MomentPipe } from '../../../kit/time/moment';
import { WorkflowStore } from '../../../services/workflow-store';

/** What is known of a task beside its steps. */
@Component({
  selector: 'qx-task-facts',
  imports: [MomentPipe, RouterLink, StatusBadgeComponent],
  template: `
    <h2>Metadata</h2>
    <dl>
      <div>
        <dt>Status</dt>
        <dd><qx-status-badge [status]="task().status" [reason]="task().errorMessage" /></dd>
      </div>
      @if (task().status === 'QUEUED' && task().errorMessage; as reason) {
        <div>
          <dt>Why it waits</dt>
          <dd>{{ reason }}</dd>
        </div>
      }
      <div>
        <dt>Retries</dt>
        <dd>
          <a [routerLink]="['/tasks', task().id, 'history']" title="Show the history of runs">{{
            task().retryCount
          }}</a>
        </dd>
      </div>
      <div>
        <dt>Workflow</dt>
        <dd [title]="task().workflowId">{{ workflowName() }}</dd>
      </div>
      @for (time of times; track time.label) {
        <div>
          <dt>{{ time.label }}</dt>
          <dd>{{ (task()[time.field] | moment: 'exact') || '—' }}</dd>
        </div>
      }
      @if (repository(); as url) {
        <div>
          <dt>Repository</dt>
          <dd>{{ url }}</dd>
        </div>
      }
      @if (task().prompt; as prompt) {
        <div class="prompt">
          <dt>Prompt</dt>
          @if (formValues(); as values) {
            <dd>
              <details>
                <summary>What the form has sent</summary>
                <pre class="qx-output" tabindex="0">{{ values }}</pre>
              </details>
            </dd>
          } @else {
            <dd tabindex="0">{{ prompt }}</dd>
          }
        </div>
      }
    </dl>
  `,
  styleUrl: './task-facts.css',
})
export class TaskFactsComponent {
  readonly task = input.required<Task>();

  private readonly workflows = inject(WorkflowStore);
  /** The id alone is left of a workflow that was deleted. */
  protected readonly workflowName = computed(() => {
    // Looked up in the store's list at each change of either, so the id stands there first and
    // gives way to the name once the list has arrived.
    const { workflowId } = this.task();
    return this.workflows.workflows().find(({ id }) => id === workflowId)?.name ?? workflowId;
  });

  /** The prompt of an app's run is what its form holds. */
  protected readonly formValues = computed(() => {
    // A prompt such as `{"city":"Rome"}` parses to a record and is shown indented in a fold. Plain
    // words such as "Write a report" give an empty text, at which the template shows the prompt as
    // it is.
    const { prompt } = this.task();
    return prompt && isRecord(parseJson(prompt)) ? prettyJson(prompt) : '';
  });
  /**
   * The address goes through `withoutLogin` before it is shown, since a remote address can carry a
   * name and password. A task without one yields no row.
   */
  protected readonly repository = computed(() => withoutLogin(this.task().repositoryUrl ?? ''));

  /**
   * `as const` keeps the field names literal, so that the template can index the task with them. A
   * time that is not set yet shows as a dash.
   */
  protected readonly times = [
    { label: 'Created', field: 'createdAt' },
    { label: 'Started', field: 'startedAt' },
    { label: 'Completed', field: 'completedAt' },
  ] as const;

  constructor() {
    // Without the list, the id shows.
    this.workflows.load().catch(() => undefined);
  }
}
