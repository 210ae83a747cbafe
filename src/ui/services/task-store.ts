import { Service, computed, signal } from '@angular/core';

import { IPC, IPC_EVENTS, type CommandChannel } from '#shared/channels';
import type { AnswerOf, InputOf } from '#shared/commands/commands';
import type { TaskRefineState } from '#shared/records/chat-coding';
import {
  NEWEST_TASKS,
  type PendingWorkflowApproval,
  type RecoveryPlan,
  type Task,
  type TaskRetryMode,
  type TaskRunState,
  type TaskStepRecord,
} from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';

import { DOUBLE_CLICK_MS } from './double-click';
import { LatestRequest } from './latest-request';
import { LoadedValue } from './loaded-value';
import {
  FAILED,
  LIVE,
  isAppRun,
  isLive,
  isSettled,
  latestTasks,
  openFailures,
  withTask,
} from './task-list';
import { TaskWorkspaceCommands } from './task-workspace-commands';

/** Of those that failed before the newest tasks, so many of each state are enough to begin with. */
const MOST_FAILURES = 100;

/** By the id of the task. */
type ByTask<Value> = ReadonlyMap<string, Value>;
type Steps = readonly TaskStepRecord[];
/** What a command about a task takes beside the task's id. */
type OptionsOf<Channel extends CommandChannel> = Omit<InputOf<Channel>, 'id'>;

/**
 * All that this window knows of tasks. Screens load what they need; from then on the events of the
 * main process keep it current on all of them. Values are replaced, never changed in place.
 */
@Service()
export class TaskStore extends TaskWorkspaceCommands {
  private readonly loadRequest = new LatestRequest();
  private readonly selectRequest = new LatestRequest();
  private readonly state = {
    tasks: new LoadedValue<readonly Task[]>([]),
    completeSince: signal<string | null>(null),
    failedBefore: signal<readonly Task[]>([]),
    hasMoreFailures: signal(false),
    /** All that are known, as only the latest of each app is listed. */
    appRuns: signal<readonly Task[]>([]),
    loading: signal(false),
    selected: signal<Task | null>(null),
    selectedSteps: signal<Steps>([]),
    selectedFiles: signal<AnswerOf<typeof IPC.task.files> | null>(null),
    stepsByTask: new LoadedValue<ByTask<Steps>>(new Map()),
    runByTask: new LoadedValue<ByTask<TaskRunState>>(new Map()),
    refineByTask: signal<ByTask<TaskRefineState>>(new Map()),
    pendingApprovals: new LoadedValue<ByTask<PendingWorkflowApproval>>(new Map()),
    resolvingApprovals: signal<ReadonlySet<string>>(new Set()),
  };

  /** Newest first, with the latest run only of each app. */
  readonly tasks = this.state.tasks.value;
  /** Of the tasks created before this moment, `tasks` has only those that are not over. */
  readonly completeSince = this.state.completeSince.asReadonly();
  /** Those that failed or are blocked since before that moment, the latest of them. */
  readonly failedBefore = computed(() => {
    const listed = new Set(this.tasks().map(({ id }) => id));
    return this.state.failedBefore().filter(({ id }) => !listed.has(id));
  });
  /** What failed or is blocked, however many tasks came after it. */
  readonly failures = computed(() => [
    ...this.tasks().filter(({ status }) => FAILED.includes(status)),
    ...this.failedBefore(),
    ...this.failedRunsOfApps(),
  ]);
  /** Whether still more have failed than `failures` has. */
  readonly hasMoreFailures = this.state.hasMoreFailures.asReadonly();
  /** An order that failed stays open, whatever else the app has done since. */
  private readonly failedRunsOfApps = computed(() => {
    const listed = new Set(this.tasks().map(({ id }) => id));
    return openFailures(this.state.appRuns()).filter(({ id }) => !listed.has(id));
  });
  readonly activeCount = computed(() => this.tasks().filter(isLive).length);
  readonly loading = this.state.loading.asReadonly();
  /** The task that is open in the detail view. */
  readonly selected = this.state.selected.asReadonly();
  readonly selectedSteps = this.state.selectedSteps.asReadonly();
  readonly selectedFiles = this.state.selectedFiles.asReadonly();
  /** Known for tasks that run, and for those whose steps were loaded. */
  readonly stepsByTask = this.state.stepsByTask.value;
  /** The running output of tasks. */
  readonly runByTask = this.state.runByTask.value;
  /** How far the agent has come with the latest request; project builds tell theirs by spec. */
  readonly refineByTask = this.state.refineByTask.asReadonly();
  readonly pendingApprovals = this.state.pendingApprovals.value;
  /** Tasks whose approval is being answered right now. */
  readonly resolvingApprovals = this.state.resolvingApprovals.asReadonly();

  constructor() {
    super();
    const { refineByTask, pendingApprovals } = this.state;
    this.ipc.on(IPC_EVENTS.taskUpdated, (task) => this.upsert(task));
    this.ipc.on(IPC_EVENTS.taskDeleted, (deleted) => {
      if (!deleted) return;
      const others = (tasks: readonly Task[]) => tasks.filter(({ id }) => id !== deleted.id);
      this.state.tasks.change(others);
      this.state.failedBefore.update(others);
      this.state.appRuns.update(others);
      this.forget(deleted.id);
    });
    this.ipc.on(IPC_EVENTS.stepUpdated, (step) => this.upsertStep(step));
    this.ipc.on(IPC_EVENTS.taskRun, (run) => this.applyRun(run));
    this.ipc.on(IPC_EVENTS.taskRefine, (progress) => {
      if (progress) refineByTask.update(put(progress.taskId, progress));
    });
    this.ipc.on(IPC_EVENTS.workflowApprovalRequest, (approval) => {
      if (approval) pendingApprovals.change(put(approval.taskId, approval));
    });
    this.ipc.on(IPC_EVENTS.workflowApprovalResolved, (approval) => {
      if (approval) pendingApprovals.change(drop(approval.taskId));
    });
  }

  /** Loads the list, then what belongs to it, and tells which of that could be loaded. */
  async load(): Promise<{ pendingApprovalsLoaded: boolean; activeStepsLoaded: boolean }> {
    const isLatest = this.loadRequest.begin();
    this.state.loading.set(true);
    try {
      let completeSince: string | null = null;
      let failedBefore: readonly Task[] = [];
      let hasMoreFailures = false;
      let appRuns: readonly Task[] = [];
      const isShown = await this.state.tasks.load(async () => {
        const newest = await this.ipc.invoke(IPC.task.list);
        const oldest = newest?.[NEWEST_TASKS - 1];
        completeSince = oldest?.createdAt ?? null;
        appRuns = (newest ?? []).filter((task) => task && isAppRun(task));
        if (!oldest) return latestTasks(newest);
        const [live, failed] = await Promise.all([
          this.listAll(LIVE),
          this.listAll(FAILED, MOST_FAILURES),
        ]);
        // Of an app only the latest run counts, and that may have gone well.
        failedBefore = failed.filter((task) => !isAppRun(task));
        hasMoreFailures = failed.length >= MOST_FAILURES;
        return latestTasks([...newest, ...live]);
      });
      if (isShown) {
        this.state.completeSince.set(completeSince);
        this.state.failedBefore.set(failedBefore);
        this.state.hasMoreFailures.set(hasMoreFailures);
        this.state.appRuns.set(appRuns);
      }
      const [approvals, ...steps] = await Promise.allSettled([
        this.syncPendingApprovals(),
        ...this.tasks()
          .filter(isLive)
          .map(({ id }) => this.loadSteps(id)),
      ]);
      return {
        pendingApprovalsLoaded: approvals.status === 'fulfilled',
        activeStepsLoaded: steps.every(({ status }) => status === 'fulfilled'),
      };
    } finally {
      if (isLatest()) this.state.loading.set(false);
    }
  }

  /** Opens a task in the detail view. Of several, the one that was opened last stays. */
  async select(id: string): Promise<void> {
    const isLatest = this.selectRequest.begin();
    await this.syncPendingApprovals();
    const task = await this.ipc.invoke(IPC.task.get, { id });
    if (!isLatest()) return;
    if (this.selected()?.id !== id) {
      this.state.selectedSteps.set([]);
      this.state.selectedFiles.set(null);
    }
    this.state.selected.set(task);
    const steps = await this.loadSteps(id);
    if (!isLatest()) return;
    this.state.selectedSteps.set(steps);
    const files = await this.ipc.invoke(IPC.task.files, { id });
    if (isLatest()) this.state.selectedFiles.set(files);
  }

  async loadSteps(id: string): Promise<Steps> {
    await this.state.stepsByTask.loadPart(id, async () =>
      put(id, await this.ipc.invoke(IPC.task.steps, { id })),
    );
    return this.stepsByTask().get(id) ?? [];
  }

  async syncPendingApprovals(): Promise<void> {
    await this.state.pendingApprovals.load(async () => {
      const approvals = await this.ipc.invoke(IPC.workflow.pendingApprovals);
      const open = approvals.filter(({ expiresAt }) => expiresAt > Date.now());
      return new Map(open.map((approval) => [approval.taskId, approval]));
    });
  }

  /**
   * Answers the approval that the user saw. No second answer is sent while one is on its way, nor
   * right after it: the second click of a double click would hit the approval that comes next.
   */
  async resolveApproval(
    { taskId, workItemId }: Pick<PendingWorkflowApproval, 'taskId' | 'workItemId'>,
    approved: boolean,
    note = '',
  ): Promise<void> {
    if (this.resolvingApprovals().has(taskId)) return;
    this.state.resolvingApprovals.update((tasks) => new Set(tasks).add(taskId));
    const channel = approved ? IPC.workflow.approveStep : IPC.workflow.rejectStep;
    const payload = { taskId, workItemId, note: note.trim() || undefined };
    const [answer] = await Promise.allSettled([this.ipc.invoke(channel, payload)]);
    const [sync] = await Promise.allSettled([this.syncPendingApprovals()]);
    setTimeout(() => {
      this.state.resolvingApprovals.update(
        (tasks) => new Set([...tasks].filter((id) => id !== taskId)),
      );
    }, DOUBLE_CLICK_MS);
    if (answer.status === 'rejected') throw answer.reason;
    if (sync.status === 'rejected') throw sync.reason;
  }

  /** Takes in a task as it is now. */
  upsert(task: Task | null): void {
    if (!task) return;
    this.state.tasks.change((tasks) => withTask(tasks, task));
    if (isAppRun(task)) {
      this.state.appRuns.update((runs) => [task, ...runs.filter(({ id }) => id !== task.id)]);
    }
    if (this.selected()?.id === task.id) this.state.selected.set(task);
    if (isLive(task)) this.loadSteps(task.id).catch(() => undefined);
    if (isSettled(task)) this.state.pendingApprovals.change(drop(task.id));
  }

  upsertStep(step: TaskStepRecord | null): void {
    if (!step) return;
    this.state.stepsByTask.change((tasks) =>
      put(step.taskId, withStep(tasks.get(step.taskId) ?? [], step))(tasks),
    );
    if (this.selected()?.id === step.taskId) {
      this.state.selectedSteps.update((selected) => withStep(selected, step));
    }
  }

  applyRun(run: TaskRunState | null): void {
    if (!run) return;
    const isOver = run.status === 'stopped';
    this.state.runByTask.change(isOver ? drop(run.taskId) : put(run.taskId, run));
  }

  /** Starts what a task made, to be tried out. */
  async run(id: string): Promise<TaskRunState> {
    const run = await this.ipc.invoke(IPC.task.run, { id });
    this.applyRun(run);
    return run;
  }

  async stopRun(id: string): Promise<void> {
    await this.ipc.invoke(IPC.task.stopRun, { id });
    this.state.runByTask.change(drop(id));
  }

  async loadRuns(): Promise<void> {
    await this.state.runByTask.load(async () => {
      const runs = [(await this.ipc.invoke(IPC.task.runStatus)) ?? []].flat();
      return new Map(runs.map((run) => [run.taskId, run]));
    });
  }

  /** Shows a failure of this window's own in the place of a run. */
  setRunError(taskId: string, message: string): void {
    const startedAt = new Date().toISOString();
    this.applyRun({
      taskId,
      status: 'failed',
      label: 'Run',
      url: null,
      message,
      startedAt,
      logs: [],
    });
  }

  /** Lets the agent change a task's output; resolves when it is done. */
  async refine(id: string, options: OptionsOf<'task:refine'>): Promise<TaskRefineState> {
    return this.keepProgress(id, await this.ipc.invoke(IPC.task.refine, { id, ...options }));
  }

  /** Hands the agent a request from the chat; the work goes on after this resolves. */
  async vibeAgentic(id: string, options: OptionsOf<'task:vibeAgentic'>): Promise<TaskRefineState> {
    return this.keepProgress(id, await this.ipc.invoke(IPC.task.vibeAgentic, { id, ...options }));
  }

  clearRefine(id: string): void {
    this.state.refineByTask.update(drop(id));
  }

  /** Answers the task that holds the folder open for its workspace window. */
  async openFolderInCode(path: string): Promise<Task> {
    const task = await this.ipc.invoke(IPC.task.openProjectCode, { path });
    this.upsert(task);
    return task;
  }

  async create(input: InputOf<'task:create'>): Promise<Task> {
    const task = await this.ipc.invoke(IPC.task.create, input);
    // The task is there, whatever becomes of the list: nobody may take it for one to create again.
    await this.load().catch(() => this.upsert(task));
    return task;
  }

  async cancel(id: string): Promise<void> {
    await this.ipc.invoke(IPC.task.cancel, { id });
    await this.load();
  }

  async forceStop(id: string): Promise<void> {
    await this.ipc.invoke(IPC.task.forceStop, { id });
    await this.loadSteps(id);
    await this.load();
  }

  async pause(id: string): Promise<void> {
    await this.ipc.invoke(IPC.task.pause, { id });
    await this.load();
  }

  async resume(id: string): Promise<void> {
    await this.ipc.invoke(IPC.task.resume, { id });
    await this.load();
  }

  async remove(id: string): Promise<void> {
    await this.ipc.invoke(IPC.task.delete, { id });
    this.forget(id);
    await this.load();
  }

  /** Resolves even when some could not be deleted: the list then still shows them. */
  async removeAll(ids: readonly string[]): Promise<void> {
    const deletions = await Promise.allSettled(
      ids.map((id) => this.ipc.invoke(IPC.task.delete, { id })),
    );
    const reasons = deletions.flatMap((deletion) =>
      deletion.status === 'rejected' ? [deletion.reason] : [],
    );
    if (reasons.length > 0) {
      const failed = `${reasons.length}/${ids.length}`;
      // oxlint-disable-next-line no-console -- The main process keeps what windows log.
      console.error(`[TaskStore] removeAll: ${failed} deletions failed`, reasons);
    }
    ids.forEach((id) => this.forget(id));
    await this.load();
  }

  recoveryPlan(id: string): Promise<RecoveryPlan | null> {
    return this.ipc.invoke(IPC.task.recoveryPlan, { id });
  }

  /** Runs the task again, without a mode in the way that its recovery plan recommends. */
  async retry(id: string, mode?: TaskRetryMode): Promise<void> {
    await this.ipc.invoke(IPC.task.retry, { id, mode });
    if (this.selected()?.id === id) await this.select(id);
    await this.load();
  }

  /** Runs the task again in its workspace, with the next instruction. */
  async continueTask(id: string, options: OptionsOf<'task:continue'>): Promise<void> {
    await this.ipc.invoke(IPC.task.continue, { id, ...options });
    this.upsert(await this.ipc.invoke(IPC.task.get, { id }));
    await this.loadSteps(id);
    await this.load();
  }

  async update(id: string, patch: InputOf<'task:update'>['patch']): Promise<void> {
    await this.ipc.invoke(IPC.task.update, { id, patch });
    this.upsert(await this.ipc.invoke(IPC.task.get, { id }));
  }

  async updateAndRetry(id: string, patch: InputOf<'task:update'>['patch']): Promise<void> {
    await this.ipc.invoke(IPC.task.update, { id, patch });
    await this.retry(id);
  }

  private async listAll(statuses: readonly TaskStatus[], limit?: number): Promise<readonly Task[]> {
    const lists = statuses.map((status) => this.ipc.invoke(IPC.task.list, { status, limit }));
    return (await Promise.all(lists)).flat();
  }

  private keepProgress(id: string, progress: TaskRefineState): TaskRefineState {
    this.state.refineByTask.update(put(id, progress));
    return progress;
  }

  private forget(id: string): void {
    this.state.stepsByTask.change(drop(id));
    if (this.selected()?.id !== id) return;
    this.state.selected.set(null);
    this.state.selectedSteps.set([]);
    this.state.selectedFiles.set(null);
  }
}

function put<Value>(id: string, value: Value): (values: ByTask<Value>) => ByTask<Value> {
  return (values) => new Map(values).set(id, value);
}

function drop(id: string): <Value>(values: ByTask<Value>) => ByTask<Value> {
  return (values) => (values.has(id) ? new Map([...values].filter(([key]) => key !== id)) : values);
}

/** Steps keep their places; a new one comes last. */
function withStep(steps: Steps, step: TaskStepRecord): Steps {
  return steps.some(({ id }) => id === step.id)
    ? steps.map((known) => (known.id === step.id ? step : known))
    : [...steps, step];
}
