/*
 * Shows the activity components with sample data, all for one imagined workflow. The timeline, the
 * request cards and the history dialog are handed their data here, but the feeds read theirs from
 * `AgentActivityStore` by scope id, so the constructor puts sample events there under T1. Nothing
 * is put there for the scope "none", so the second feed gets no sample events. Times count back
 * from the moment the component is created.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, inject, signal } from '@angular/core';

import type { Task } from '#shared/records/task';

import { AgentActivityStore } from '../../services/agent-activity-store';
import { someActivity, someRequests, someSteps } from './activity.fixture';
import { AgentActivityComponent } from './feed/agent-activity';
import { RunHistoryDialogComponent, type RunHistoryData } from './history/run-history-dialog';
import { AgentRequestCardComponent } from './requests/agent-request-card';
import { WorkflowStepTimelineComponent } from './timeline/step-timeline';

/** Runs and their agents, for the page that shows the kit. */
@Component({
  selector: 'qx-activity-section',
  imports: [AgentActivityComponent, AgentRequestCardComponent, WorkflowStepTimelineComponent],
  template: `
    <qx-workflow-step-timeline
      class="qx-card"
      heading="Quarterly report"
      running
      [progress]="45"
      [steps]="steps"
      [expandedId]="expanded()"
      (stepToggle)="expanded.set(expanded() === $event ? null : $event)"
    />
    <div class="column">
      <qx-agent-activity class="qx-card" scopeId="T1" live />
      <qx-agent-activity class="qx-card" scopeId="none" live />
    </div>
    <div class="column">
      @for (request of requests; track request.id) {
        <qx-agent-request-card class="qx-card" showContext [request]="request" />
      }
      <div class="quiet">
        <button type="button" class="qx-button" (click)="openHistory(runs)">Run history</button>
        <button type="button" class="qx-button" (click)="openHistory([])">No runs</button>
      </div>
    </div>
  `,
  styles: `
    :host,
    .column {
      display: grid;
      gap: var(--qx-space-4);
      align-items: start;
    }

    :host {
      grid-template-columns: repeat(auto-fit, minmax(min(24rem, 100%), 1fr));
    }

    .quiet {
      display: flex;
      gap: var(--qx-space-2);
    }
  `,
})
export class ActivitySectionComponent {
  private readonly dialog = inject(Dialog);

  /**
   * Made once per component, because the times inside count from the call. Called from the
   * template, it would give a new array with shifted times at every change detection.
   */
  protected readonly steps = someSteps();
  protected readonly requests = someRequests();
  /**
   * The `id` of the one open step, or null. `someSteps` numbers its ids from S1, so the first step
   * starts open, and toggling the open step closes it.
   */
  protected readonly expanded = signal<string | null>('S1');
  protected readonly runs = (['EXECUTING', 'COMPLETED', 'FAILED', 'CANCELLED'] as const).map(
    (status, index) => run(status, index),
  );

  constructor() {
    const activity = inject(AgentActivityStore);
    // The store is provided from outside, so it may still hold the events of an earlier visit.
    // They have to go before the same ones are applied again.
    activity.clear('T1');
    someActivity().forEach((event) => activity.apply(event));
  }

  protected openHistory(runs: readonly Task[]): void {
    const data: RunHistoryData = {
      title: 'Quarterly report',
      // The dialog asks for a loader, so the finished list is wrapped in a promise.
      loadRuns: async () => runs,
      emptyTitle: 'No runs yet',
      emptyBody: 'Each run of this workflow will be listed here.',
      emptyHint: 'Start one from the list of workflows.',
    };
    this.dialog.open(RunHistoryDialogComponent, { data, ariaLabel: 'Run history' });
  }
}

function run(status: Task['status'], index: number): Task {
  // Spreads the runs by their index: index 0 began 2 hours ago and took 45 s, index 3 began 23
  // hours ago and took 420 s.
  const createdAt = new Date(Date.now() - (index * 7 + 2) * 3_600_000);
  const updatedAt = new Date(createdAt.getTime() + (index * 125 + 45) * 1000);
  return {
    id: `T${index}`,
    name: 'Quarterly report',
    description: null,
    workflowId: 'W1',
    status,
    retryCount: 0,
    repositoryUrl: null,
    prompt: null,
    input: null,
    providerId: null,
    model: null,
    createdAt: createdAt.toISOString(),
    updatedAt: updatedAt.toISOString(),
    startedAt: null,
    completedAt: null,
    errorMessage: status === 'FAILED' ? 'The archive did not answer.' : null,
    executionState: null,
    workspaceRoot: null,
    reply: null,
    source: 'user',
    workflowSnapshot: null,
    projectId: null,
    projectOrder: null,
  };
}
