import { Service, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS, type CommandChannel } from '#shared/channels';
import type { AnswerOf, InputOf } from '#shared/commands/commands';
import type { WorkflowSummary } from '#shared/records/workflow';
import type { TaskStatus } from '#shared/task-status';

import { IpcClient } from './ipc-client';
import { LatestRequest } from './latest-request';
import { LoadedValue } from './loaded-value';

/** The runs of a workflow, which may never have run. */
export interface WorkflowRuns {
  readonly workflowId: string;
  readonly runCount: number;
  readonly lastRunAt: string | null;
  readonly lastStatus: TaskStatus | null;
}

type Answer<Channel extends CommandChannel> = Promise<AnswerOf<Channel>>;

/**
 * The workflows, and every command on them. A change resolves once the list shows it; run statistics
 * are loaded by the screens that show them.
 */
@Service()
export class WorkflowStore {
  private readonly ipc = inject(IpcClient);
  private readonly list = new LoadedValue<readonly WorkflowSummary[]>([]);
  private readonly statsRequest = new LatestRequest();
  private readonly stats = signal<ReadonlyMap<string, WorkflowRuns>>(new Map());

  /** Last changed first. */
  readonly workflows = this.list.value;
  readonly loaded = this.list.loaded;
  /** By the id of the workflow. Those that never ran are missing. */
  readonly runStats = this.stats.asReadonly();
  /** Until the list is there for the first time, so that later loads do not flicker. */
  readonly loading = computed(() => this.list.loading() && !this.list.loaded());
  /** What a file held, on its way from the list to the editor of a new workflow, which checks it. */
  readonly draftHandoff = signal<unknown>(null);

  async load(): Promise<void> {
    await this.list.load(() => this.ipc.invoke(IPC.workflow.list));
  }

  /** Never fails: the list is worth showing without them. */
  async loadRunStats(): Promise<void> {
    const isLatest = this.statsRequest.begin();
    const stats = await this.ipc.invoke(IPC.workflow.runStats).catch(() => []);
    if (!isLatest()) return;
    this.stats.set(new Map(stats.map((runs) => [runs.workflowId, runs])));
  }

  statsFor(workflowId: string): WorkflowRuns {
    const never = { workflowId, runCount: 0, lastRunAt: null, lastStatus: null };
    return this.runStats().get(workflowId) ?? never;
  }

  runsForWorkflow(id: string): Answer<'workflow:runs'> {
    return this.ipc.invoke(IPC.workflow.runs, { id, limit: 100 });
  }

  /** The waiting draft, which can be taken once, or null. */
  takeDraft(): unknown {
    const draft = this.draftHandoff();
    this.draftHandoff.set(null);
    return draft;
  }

  get(id: string): Answer<'workflow:get'> {
    return this.ipc.invoke(IPC.workflow.get, { id });
  }

  /** Takes anything: the answer says what is wrong with it. */
  validate(workflow: unknown): Answer<'workflow:validate'> {
    return this.ipc.invoke(IPC.workflow.validate, { workflow });
  }

  usage(id: string): Answer<'workflow:usage'> {
    return this.ipc.invoke(IPC.workflow.usage, { id });
  }

  history(id: string): Answer<'workflow:history'> {
    return this.ipc.invoke(IPC.workflow.history, { id });
  }

  versionSnapshot(id: string, versionId: string): Answer<'workflow:versionSnapshot'> {
    return this.ipc.invoke(IPC.workflow.versionSnapshot, { id, versionId });
  }

  create(workflow: unknown): Answer<'workflow:create'> {
    return this.afterChange(this.ipc.invoke(IPC.workflow.create, { workflow }));
  }

  duplicate(id: string): Answer<'workflow:duplicate'> {
    return this.afterChange(this.ipc.invoke(IPC.workflow.duplicate, { id }));
  }

  update(id: string, workflow: unknown): Answer<'workflow:update'> {
    return this.afterChange(this.ipc.invoke(IPC.workflow.update, { id, workflow }));
  }

  restoreVersion(id: string, versionId: string): Answer<'workflow:restoreVersion'> {
    return this.afterChange(this.ipc.invoke(IPC.workflow.restoreVersion, { id, versionId }));
  }

  async remove(id: string): Promise<void> {
    await this.afterChange(this.ipc.invoke(IPC.workflow.delete, { id }));
  }

  /** Deletes what can be deleted, and then tells how many could not. */
  async removeMany(ids: readonly string[]): Promise<void> {
    if (ids.length === 0) return;
    const removals = await Promise.allSettled(
      ids.map((id) => this.ipc.invoke(IPC.workflow.delete, { id })),
    );
    await this.reload();
    const failed = removals.filter(({ status }) => status === 'rejected').length;
    if (failed > 0) throw new Error(`${failed} of ${ids.length} workflows could not be deleted.`);
  }

  /** What the AI wants to know before it writes a workflow. */
  clarify(input: InputOf<'workflow:clarify'>, signal?: AbortSignal): Answer<'workflow:clarify'> {
    return this.ipc.invoke(IPC.workflow.clarify, input, signal);
  }

  /** A new definition, which is not stored. */
  generate(input: InputOf<'workflow:generate'>, signal?: AbortSignal): Answer<'workflow:generate'> {
    return this.ipc.invoke(IPC.workflow.generate, input, signal);
  }

  /** Tells why a draft takes longer. Answers the function that ends the listening. */
  onDraftProgress(
    listener: (progress: { readonly operationId: string; readonly message: string }) => void,
  ): () => void {
    return this.ipc.on(IPC_EVENTS.workflowDraftProgress, listener);
  }

  /** A changed definition, which is not stored. */
  refine(input: InputOf<'workflow:refine'>, signal?: AbortSignal): Answer<'workflow:refine'> {
    return this.ipc.invoke(IPC.workflow.refine, input, signal);
  }

  resetDefault(): Answer<'workflow:resetDefault'> {
    return this.afterChange(this.ipc.invoke(IPC.workflow.resetDefault));
  }

  /** The key with which others encrypt workflows for this installation. */
  async p2pPublicKey(): Promise<string> {
    return (await this.ipc.invoke(IPC.workflow.p2pPublicKey)).publicKey;
  }

  /** The workflow as a text that only the recipient's installation can read. */
  async exportEncrypted(id: string, recipientPublicKey: string): Promise<string> {
    const input = { id, recipientPublicKey };
    return (await this.ipc.invoke(IPC.workflow.exportEncrypted, input)).payload;
  }

  importEncrypted(payload: string): Answer<'workflow:importEncrypted'> {
    return this.afterChange(this.ipc.invoke(IPC.workflow.importEncrypted, { payload }));
  }

  private async afterChange<Result>(change: Promise<Result>): Promise<Result> {
    const result = await change;
    await this.reload();
    return result;
  }

  /** The change is made, whatever becomes of the list: nobody may take it for one to make again. */
  private async reload(): Promise<void> {
    await this.load().catch(() => undefined);
  }
}
