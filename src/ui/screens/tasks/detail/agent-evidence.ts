/*
 * Loads the record of one agent run for a task and lists its events with status and duration. An
 * effect follows the task id and starts the load, which writes two signals that the template
 * reads: one chooses between loader and content, the other between the run and a sentence that
 * there is none.
 */
import { Component, effect, inject, input, signal, untracked } from '@angular/core';

import type { AgentFailureCategory, AgentRunDetail } from '#shared/records/agent-run';

import { LoaderComponent } from '../../../kit/small/loader';
import { MomentPipe } from '../../../kit/time/moment';
import { TaskStore } from '../../../services/task-store';

/**
 * The empty text for unknown is deliberate: it is falsy, so labelOf falls through to the status of
 * the run.
 */
const CATEGORIES: Record<AgentFailureCategory, string> = {
  model_failure: 'The model failed',
  step_limit: 'Too many steps',
  tool_failure: 'A tool failed',
  verification_failure: 'The result did not pass its checks',
  dependency_blocked: 'Something it needs is missing',
  policy_denial: 'Not allowed by the policy',
  timeout: 'Out of time',
  cancelled: 'Cancelled',
  unknown: '',
};

/** What the latest agent of a task did, without what it read or wrote. */
@Component({
  selector: 'qx-agent-evidence',
  imports: [MomentPipe, LoaderComponent],
  host: { role: 'region', 'aria-label': 'Agent evidence' },
  template: `
    @if (loading()) {
      <p class="quiet"><qx-loader [size]="14" decorative /> Loading privacy-safe run evidence...</p>
    } @else {
      @if (evidence(); as run) {
        <p class="head">
          <strong>{{ labelOf(run) }}</strong>
          <span>{{ run.startedAt | moment }}</span>
          <span>{{ run.inputTokens }} in / {{ run.outputTokens }} out</span>
        </p>
        @if (run.failureMessage) {
          <p>{{ run.failureMessage }}</p>
        }
        <ul>
          @for (event of run.events; track event.id) {
            <li [class.failed]="event.status === 'error' || event.status === 'blocked'">
              <span class="quiet">{{ event.category }}</span>
              <span class="name">{{ event.name }}</span>
              <span class="outcome"
                >{{ event.status
                }}{{ event.durationMs ? ' · ' + event.durationMs + ' ms' : '' }}</span
              >
            </li>
          }
        </ul>
      } @else {
        <p class="quiet">No observability trace was recorded for this older task run.</p>
      }
    }
  `,
  styleUrl: './agent-evidence.css',
})
export class AgentEvidenceComponent {
  readonly taskId = input.required<string>();

  private readonly store = inject(TaskStore);
  /**
   * Starts as true, so that the first render shows the loader and not the sentence about a missing
   * trace.
   */
  protected readonly loading = signal(true);
  protected readonly evidence = signal<AgentRunDetail | null>(null);

  constructor() {
    effect(() => {
      const id = this.taskId();
      // Only the task id may start a load. Without untracked, signals that the store reads before
      // its first await would become dependencies of this effect too.
      untracked(() => this.load(id));
    });
  }

  protected labelOf({ failureCategory, status }: AgentRunDetail): string {
    // A run with the category timeout reads 'Out of time'. One with no category, or with unknown,
    // shows its bare status.
    return (failureCategory && CATEGORIES[failureCategory]) || status;
  }

  private async load(taskId: string): Promise<void> {
    try {
      const [latest] = await this.store.observabilityRuns(taskId);
      // Two calls in sequence, as the second needs the id from the first. An empty list leaves
      // latest undefined and skips it.
      if (latest) this.evidence.set(await this.store.observabilityRun(latest.id));
    } catch {
      // It says that there is none.
    } finally {
      // Runs after success, an empty list and a failure alike, so the loader cannot stay for good.
      this.loading.set(false);
    }
  }
}
