import { Injectable, computed, effect, inject, signal, untracked } from '@angular/core';

import { IPC } from '#shared/channels';
import type { WorkflowDebugFixture, WorkflowDebugPreview } from '#shared/records/workflow-debug';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { JsonRecord } from '#shared/workflow/json-value';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { WorkflowAgents } from '../agents/workflow-agents';
import { WorkflowEditing } from '../editing/workflow-editing';
import { type DryRunResult, checkStep } from './check-step';
import { emptyContext, fixtureContext, parseContext } from './debug-context';

/** What the panel tells after it has run, saved or failed to do so. */
export interface PreviewResult {
  readonly status: 'pass' | 'fail';
  readonly summary: string;
  readonly outputText?: string;
  readonly logs?: readonly string[];
  /** The results that the step changed, after a run. */
  readonly outputs?: JsonRecord;
  /** The step reaches outside, which only the debugger lets it do. */
  readonly isBlocked?: boolean;
}

/** Everything that was tried with one step. */
interface StepTrial {
  /** The user has asked for the check: from then on it follows every edit. */
  readonly isTested?: boolean;
  readonly fixture?: WorkflowDebugFixture;
  /** What the user typed in place of the fixture's data. */
  readonly draft?: string;
  readonly preview?: PreviewResult;
}

const UNTRIED: StepTrial = {};

/** Tries single steps of the workflow on the canvas. Nothing here reaches outside of this machine. */
@Injectable()
export class DryRuns {
  private readonly ipc = inject(IpcClient);
  private readonly editing = inject(WorkflowEditing);
  private readonly agents = inject(WorkflowAgents);

  private readonly workflowId = computed(() => this.editing.workflow()?.id ?? '');
  private readonly trials = signal<ReadonlyMap<string, StepTrial>>(new Map());
  /** The step whose preview was started last, while it runs. */
  readonly previewBusyId = signal<string | null>(null);

  constructor() {
    effect(() => {
      const id = this.workflowId();
      untracked(() => void this.loadFixtures(id));
    });
  }

  /** Nothing until the step has been tested. */
  dryRunFor(step: WorkflowStep): DryRunResult | undefined {
    return this.trialOf(step).isTested ? this.check(step) : undefined;
  }

  testStep({ id }: WorkflowStep): void {
    this.change(id, { isTested: true });
  }

  previewFor(step: WorkflowStep): PreviewResult | undefined {
    return this.trialOf(step).preview;
  }

  hasFixture(step: WorkflowStep): boolean {
    return this.trialOf(step).fixture !== undefined;
  }

  hasPinnedOutput(step: WorkflowStep): boolean {
    return this.trialOf(step).fixture?.pinnedOutput !== undefined;
  }

  debugDraftFor(step: WorkflowStep): string {
    const { draft, fixture } = this.trialOf(step);
    if (draft !== undefined) return draft;
    if (fixture) return fixtureContext(fixture);
    const workflow = this.editing.workflow();
    return workflow ? emptyContext(workflow) : '';
  }

  setDebugDraft({ id }: WorkflowStep, draft: string): void {
    this.change(id, { draft });
  }

  /** Keeps the data of the step, and takes the given outputs for its results from now on. */
  saveDebugFixture(step: WorkflowStep, outputs?: JsonRecord): Promise<void> {
    return this.attempt(step, async (workflowId) => {
      const pinnedOutput = outputs ?? this.trialOf(step).fixture?.pinnedOutput;
      const context = parseContext(this.debugDraftFor(step));
      const fixture = await this.ipc.invoke(IPC.workflow.debugSave, {
        workflowId,
        stepId: step.id,
        fixture: { ...context, ...(pinnedOutput && { pinnedOutput }) },
      });
      const summary = outputs
        ? 'Preview output pinned locally for downstream node tests.'
        : 'Encrypted local debug context saved.';
      return { fixture, preview: { status: 'pass', summary } };
    });
  }

  clearDebugFixture(step: WorkflowStep): Promise<void> {
    return this.attempt(step, async (workflowId) => {
      await this.ipc.invoke(IPC.workflow.debugClear, { workflowId, stepId: step.id });
      return { fixture: undefined, draft: undefined, preview: undefined };
    });
  }

  /** Only what passes the check is sent, and only steps that turn data into data run. */
  async runPartialPreview(step: WorkflowStep): Promise<void> {
    this.testStep(step);
    if (this.check(step)?.status === 'fail') return;
    this.previewBusyId.set(step.id);
    await this.attempt(step, async () => {
      const answer = await this.ipc.invoke(IPC.workflow.debugPreview, {
        workflow: this.editing.workflow(),
        stepId: step.id,
        context: parseContext(this.debugDraftFor(step)),
      });
      return { preview: previewOf(answer) };
    });
    this.previewBusyId.update((busy) => (busy === step.id ? null : busy));
  }

  private check(step: WorkflowStep): DryRunResult | undefined {
    const workflow = this.editing.workflow();
    const place = this.editing.places().get(step.id);
    if (!workflow || !place) return undefined;
    const status = this.agents.agentAssignmentStatus(step);
    const agent = { status, hint: status ? this.agents.agentHint(step) : '' };
    return checkStep(step, { workflow, containers: place.containers, agent });
  }

  private trialOf({ id }: WorkflowStep): StepTrial {
    return this.trials().get(id) ?? UNTRIED;
  }

  private change(id: string, change: StepTrial): void {
    this.trials.update((trials) => new Map(trials).set(id, { ...trials.get(id), ...change }));
  }

  /** What comes of it, a failure too, belongs to the step; not to one of the same id elsewhere. */
  private async attempt(
    { id }: WorkflowStep,
    work: (workflowId: string) => Promise<StepTrial>,
  ): Promise<void> {
    const workflowId = this.workflowId();
    const change = await work(workflowId).catch((error: unknown): StepTrial => {
      const summary = failureText(error, 'This did not work. Try it again.');
      return { preview: { status: 'fail', summary } };
    });
    if (workflowId === this.workflowId()) this.change(id, change);
  }

  /** Without fixtures, steps can be tried out all the same. */
  private async loadFixtures(workflowId: string): Promise<void> {
    this.trials.set(new Map());
    if (!workflowId) return;
    const fixtures = await this.ipc
      .invoke(IPC.workflow.debugList, { workflowId })
      .catch(() => ({}));
    if (workflowId !== this.workflowId()) return;
    for (const [id, fixture] of Object.entries(fixtures)) {
      if (!this.trials().get(id)?.fixture) this.change(id, { fixture });
    }
  }
}

function previewOf(answer: WorkflowDebugPreview): PreviewResult {
  const { status, outputs, logs, durationMs, error } = answer;
  const summaries = {
    blocked: 'This step reaches outside of Orvane. The debugger runs it once you confirm that.',
    failed: `Execution failed: ${error || 'Unknown error'}`,
    succeeded: `Partial execution completed safely in ${durationMs} ms.`,
  };
  return {
    status: status === 'succeeded' ? 'pass' : 'fail',
    summary: summaries[status],
    outputText: JSON.stringify(outputs, null, 2),
    logs,
    outputs,
    isBlocked: status === 'blocked',
  };
}
