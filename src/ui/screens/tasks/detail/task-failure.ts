/*
 * Explains why a task failed or is blocked, and offers the ways to restart it. The store's
 * recovery plan decides which of three modes are open; one becomes the main button and the others
 * go into a menu, and both lead to `TaskCommands.recover`. Apart from that, the error message is
 * turned into advice with a link, and the logs of the failed step into a readable trace. The plan
 * is read again when the task's status or retry count changes.
 */
import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { RouterLink } from '@angular/router';

import { adviceForTask } from '#shared/ai/failure-advice';
import type { RecoveryPlan, Task, TaskStepRecord } from '#shared/records/task';

import { readableLog } from '../../../kit/activity/readable-log';
import { IconComponent } from '../../../kit/icon/icon';
import { ActionMenuComponent } from '../../../kit/menu/action-menu';
import { TaskStore } from '../../../services/task-store';
import { AgentEvidenceComponent } from './agent-evidence';
import { TaskCommands } from './task-commands';

/** Each with the fact of the recovery plan that makes it possible. */
const WAYS = [
  { mode: 'resume', label: 'Resume failed run', needs: 'canResume' },
  { mode: 'restart-original', label: 'Restart original', needs: 'hasOriginalSnapshot' },
  { mode: 'restart-latest', label: 'Restart latest', needs: 'latestWorkflowAvailable' },
] as const;

/** Holds the place of the plan until it is known. */
const NO_PLAN = {
  completedStepCount: 0,
  originalWorkflowVersion: '',
  latestWorkflowVersion: '',
  recommendedMode: 'resume',
  canResume: false,
  hasOriginalSnapshot: false,
  latestWorkflowAvailable: false,
} as const;

/** Why a task failed or waits, and the ways to go on. */
@Component({
  selector: 'qx-task-failure',
  imports: [ActionMenuComponent, AgentEvidenceComponent, IconComponent, RouterLink],
  host: { '[class]': "isBlocked() ? 'qx-tone-warning' : 'qx-tone-danger'" },
  templateUrl: './task-failure.html',
  styleUrl: './task-failure.css',
})
export class TaskFailureComponent {
  readonly task = input.required<Task>();
  readonly steps = input.required<readonly TaskStepRecord[]>();

  private readonly store = inject(TaskStore);
  protected readonly commands = inject(TaskCommands);
  /** Undefined until it is known, null when there is none. */
  protected readonly recoveryPlan = signal<RecoveryPlan | null | undefined>(undefined);
  protected readonly shownPlan = computed(() => {
    const plan = this.recoveryPlan();
    return plan === undefined ? NO_PLAN : plan;
  });
  private readonly ways = computed(() =>
    WAYS.map(({ mode, label, needs }) => ({ mode, label, disabled: !this.shownPlan()?.[needs] })),
  );
  /** The way on: the one that is advised, or the first that is open. */
  protected readonly way = computed(() => {
    const ways = this.ways();
    const open = ways.filter(({ disabled }) => !disabled);
    const advised = this.shownPlan()?.recommendedMode;
    // If `resume` is advised but `canResume` is false and there is an original snapshot, the
    // choice falls on `restart-original`. With nothing open it is the first way, disabled, so a
    // button still has a label.
    return open.find(({ mode }) => mode === advised) ?? open[0] ?? ways[0];
  });
  /**
   * The comparison is by identity, which holds because both sides read the same computed array.
   * The mode becomes the menu item's id and comes back through `recover`.
   */
  protected readonly otherWays = computed(() =>
    this.ways()
      .filter((way) => way !== this.way())
      .map(({ mode, ...way }) => ({ id: mode, ...way })),
  );
  protected readonly showEvidence = signal(false);
  protected readonly showTrace = signal(false);

  protected readonly isBlocked = computed(() => this.task().status === 'BLOCKED');
  protected readonly advice = computed(() => {
    const { errorMessage, workflowId } = this.task();
    const message = errorMessage ?? '';
    // Tested ahead of the general advice, because missing values are entered in the workflow and
    // not with the agents. Without a workflow id there would be no editor to link to.
    if (this.isBlocked() && workflowId && message.includes('Secrets tab')) {
      const route = ['/workflows', workflowId, 'edit'];
      const text = 'Add the missing values, then resume the run.';
      return { text, route, queryParams: { tab: 'secrets' }, label: 'Open Secrets' };
    }
    const advice = adviceForTask(message);
    if (!advice) return null;
    const text = `The agent ${advice}`;
    // A budget that blocked the call leads to the analytics; other advice leads to the agents.
    return /cost governance/i.test(message)
      ? { text, route: ['/analytics'], label: 'Open Analytics' }
      : { text, route: ['/agents'], label: 'Open Agents' };
  });
  protected readonly failedStep = computed(() =>
    this.steps().find(({ status }) => status === 'FAILED'),
  );
  protected readonly trace = computed(() =>
    readableLog(this.failedStep()?.logs ?? null).join('\n'),
  );

  constructor() {
    // What is sound depends on how far the latest attempt came.
    const failedRun = computed(() => `${this.task().status} ${this.task().retryCount}`);
    // The string changes with status or retry count alone, as from "FAILED 1" to "FAILED 2", so
    // other updates of the task ask for no new plan. `loadPlan` reads the task itself and is
    // therefore untracked.
    effect(() => {
      failedRun();
      untracked(() => this.loadPlan());
    });
  }

  protected recover(id: string): void {
    // The menu hands back a plain string; the lookup narrows it to a known mode and ignores
    // anything else.
    const way = WAYS.find(({ mode }) => mode === id);
    if (way) void this.commands.recover(this.task(), way.mode);
  }

  /** Without a plan there is still "Recover", which finds out by itself. */
  private async loadPlan(): Promise<void> {
    // A failed request counts as no plan. The earlier plan stays on screen until this one has
    // arrived.
    const plan = await this.store.recoveryPlan(this.task().id).catch(() => null);
    this.recoveryPlan.set(plan);
  }
}
