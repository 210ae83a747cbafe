import { DestroyRef, Injectable, computed, effect, inject, signal, untracked } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { FormValues } from '#shared/forms/form-values';
import type { AppDefinition } from '#shared/records/app';
import type { Attachment } from '#shared/records/attachment';
import type { Task, TaskOutputDocument } from '#shared/records/task';

import { AppStore } from './app-store';
import { failureText } from './failure-text';
import { IpcClient } from './ipc-client';
import { LatestRequest } from './latest-request';
import { LoadedValue } from './loaded-value';
import { isSettled } from './task-list';
import { TaskStore } from './task-store';

const INACTIVE = 'This app is inactive. Enable it before running.';

type AppToRun = Pick<AppDefinition, 'id' | 'enabled' | 'previewFormat'>;

/** What a run has made. */
export interface AppRunResult {
  readonly run: Task;
  readonly state: 'loading' | 'ready' | 'failed';
  /** The likeliest to be looked at first. */
  readonly documents: readonly TaskOutputDocument[];
  /** What it made where none of that can be shown, such as a PDF. */
  readonly files?: readonly string[];
}

/**
 * Runs one app wherever it is offered: starts it, follows its runs, those from other windows too, and
 * has the result. Whoever shows the app provides a session of its own.
 */
@Injectable()
export class AppRunSessionService {
  private readonly store = inject(AppStore);
  private readonly tasks = inject(TaskStore);
  private readonly ipc = inject(IpcClient);

  private readonly attached = signal<AppToRun | undefined>(undefined);
  private readonly known = new LoadedValue<readonly Task[]>([]);
  private readonly message = signal('');
  private readonly launching = signal(false);
  private readonly chosenId = signal<string | undefined>(undefined);
  private readonly outcome = signal<AppRunResult | undefined>(undefined);
  private readonly resultRequest = new LatestRequest();

  readonly app = this.attached.asReadonly();
  /** Why the app can't run, or an empty text. */
  readonly error = this.message.asReadonly();
  /** A run is being handed over. */
  readonly starting = this.launching.asReadonly();
  /** Of this app, newest first. */
  readonly runs = computed(() => {
    const id = this.attached()?.id;
    return this.known
      .value()
      .filter((run) => isRunOf(run, id))
      .sort((one, other) => other.createdAt.localeCompare(one.createdAt));
  });
  readonly latest = computed(() => this.runs().at(0));
  /** Nothing new can start until it is over. One that is blocked has left its place. */
  readonly isRunning = computed(() => {
    const run = this.latest();
    return run !== undefined && !isSettled(run);
  });
  /** The run whose result shows: the last one that came to its end, unless the user has chosen another. */
  private readonly shown = computed(() => {
    const done = this.runs().filter(({ status }) => status === 'COMPLETED');
    return done.find(({ id }) => id === this.chosenId()) ?? done.at(0);
  });
  readonly result = this.outcome.asReadonly();

  constructor() {
    const stops = [
      this.ipc.on(IPC_EVENTS.taskUpdated, (task) => {
        if (task && isRunOf(task, this.attached()?.id)) {
          this.known.change((runs) => withRun(runs, task));
        }
      }),
      this.ipc.on(IPC_EVENTS.taskDeleted, (deleted) => {
        this.known.change((runs) => runs.filter(({ id }) => id !== deleted?.id));
      }),
    ];
    inject(DestroyRef).onDestroy(() => stops.forEach((stop) => stop()));
    // What stood in the way of another run is over, too.
    let wasRunning = false;
    effect(() => {
      const isRunning = this.isRunning();
      if (wasRunning && !isRunning) untracked(() => this.tellState());
      wasRunning = isRunning;
    });
    // A run that was continued ends again, with another result.
    const end = computed(() => {
      const run = this.shown();
      return run && `${run.id} ${run.completedAt}`;
    });
    effect(() => {
      end();
      untracked(() => void this.loadResult());
    });
  }

  /** Turns to an app, and to its earlier runs. They are worth showing, but nothing waits for them. */
  async attach(app: AppToRun): Promise<void> {
    if (this.attached()?.id !== app.id) this.chosenId.set(undefined);
    this.attached.set(app);
    this.tellState();
    await this.known.load(() => this.store.runsForApp(app.id)).catch(() => undefined);
    const run = this.latest();
    if (run && this.isRunning()) this.tasks.loadSteps(run.id).catch(() => undefined);
  }

  /** Resolves with the new run, or with nothing when `error` says why there is none. */
  async start(
    values: Readonly<FormValues>,
    attachments: readonly Attachment[] = [],
  ): Promise<Task | undefined> {
    const app = this.attached();
    if (!app || this.starting()) return undefined;
    this.tellState();
    if (!app.enabled) return undefined;
    this.launching.set(true);
    try {
      const run = await this.store.run({
        id: app.id,
        values: { ...values },
        attachments: [...attachments],
      });
      // An event may have told already how far it is.
      this.known.change((runs) => (runs.some(({ id }) => id === run.id) ? runs : [run, ...runs]));
      this.chosenId.set(undefined);
      this.tasks.loadSteps(run.id).catch(() => undefined);
      return run;
    } catch (error) {
      this.message.set(failureText(error, 'The app could not be started. Try again.'));
      return undefined;
    } finally {
      this.launching.set(false);
    }
  }

  private tellState(): void {
    this.message.set(this.attached()?.enabled === false ? INACTIVE : '');
  }

  /** Shows what an earlier run has made. */
  choose(runId: string): void {
    this.chosenId.set(runId);
  }

  async loadResult(): Promise<void> {
    const isLatest = this.resultRequest.begin();
    const run = this.shown();
    if (!run) return this.outcome.set(undefined);
    this.outcome.set({ run, state: 'loading', documents: [] });
    const format = this.attached()?.previewFormat ?? 'auto';
    const [answer] = await Promise.allSettled([this.store.outputs(run.id, format)]);
    if (!isLatest()) return;
    if (answer.status === 'rejected') {
      return this.outcome.set({ run, state: 'failed', documents: [] });
    }
    const documents = answer.value;
    const files = documents.length > 0 ? [] : await this.filesOf(run.id);
    if (isLatest()) this.outcome.set({ run, state: 'ready', documents, files });
  }

  private async filesOf(id: string): Promise<string[]> {
    const made = await this.ipc.invoke(IPC.task.files, { id }).catch(() => null);
    return made?.files.map(({ file }) => file) ?? [];
  }
}

const isRunOf = ({ input }: Task, appId: string | undefined): boolean =>
  appId !== undefined && input?.['appId'] === appId;

const withRun = (runs: readonly Task[], task: Task): readonly Task[] =>
  runs.some(({ id }) => id === task.id)
    ? runs.map((run) => (run.id === task.id ? task : run))
    : [task, ...runs];
