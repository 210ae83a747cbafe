import { DestroyRef, Injectable, computed, effect, inject, signal, untracked } from '@angular/core';

import { IPC_EVENTS } from '#shared/channels';
import type { TaskRefineEvent, TaskRefineState } from '#shared/records/chat-coding';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { AgentRequestService } from '../../../services/agent-requests';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { TaskStore } from '../../../services/task-store';
import { type UndoneChanges, keepUndone, readUndone } from '../../../services/undone-changes';
import { snapshotOf } from './messages/run-steps';
import { Conversation } from './session/conversation';
import { claimQueue, keepQueue, readQueue } from './session/kept-queue';
import { ProjectMemory } from './session/project-memory';
import { PromptQueue } from './session/prompt-queue';
import { RunProgress } from './session/run-progress';
import type { MemoryDraft, VibeChatMessage, VibePrompt } from './vibe-chat';

/** After this much silence the chat takes prompts again. */
const BUSY_TIMEOUT_MS = 600_000;
/** What the main process says to a request that comes while it works on another one. */
const ALREADY_WORKING = 'Already working on this task.';

/** The chat of one workspace view with its coding agent, which goes on when the view closes. */
@Injectable()
export class VibeSessionService {
  private readonly ipc = inject(IpcClient);
  private readonly tasks = inject(TaskStore);
  private readonly requests = inject(AgentRequestService);
  private readonly confirmService = inject(ConfirmService);
  private readonly owner = inject(DestroyRef);

  private readonly taskId = signal('');
  private readonly chat = new Conversation();
  private readonly prompts = new PromptQueue();
  private readonly memory = new ProjectMemory();

  readonly messages = this.chat.messages.asReadonly();
  readonly memories = this.memory.notes.asReadonly();
  readonly busy = signal(false);
  /** What the agent wants to know or may not do on its own. */
  readonly agentRequests = computed(() => this.requests.forScopes([this.taskId()]));
  readonly queue = this.prompts.entries.asReadonly();
  readonly queuePaused = this.prompts.paused.asReadonly();
  readonly queueRejected = this.prompts.rejected.asReadonly();

  /** Each count asks the workspace for something once more: to scroll the chat to its end, */
  readonly scrollRequest = signal(0);
  /** to show what the agent changed, */
  readonly editRefreshRequest = signal(0);
  /** to read the file tree again. */
  readonly treeReloadRequest = signal(0);

  /** Somebody else works on the files. */
  private projectBuilds = false;
  private workflowRuns = false;

  private readonly progress = new RunProgress((events, hasNewEdits) => {
    const run = this.chat.runningRun();
    if (run) this.chat.change(run.id, { events });
    if (hasNewEdits) askFor(this.editRefreshRequest);
    askFor(this.scrollRequest);
  });
  /** What waits here is kept for later. Only one window of a workspace does so. */
  private readonly hasKeptQueue = signal(false);
  private endedRuns = 0;
  private busyGuard: ReturnType<typeof setTimeout> | undefined;
  /** The prompt that was sent last. */
  private sent = { isStopped: false };

  constructor() {
    effect(() => {
      const queue = this.queue();
      if (this.hasKeptQueue()) keepQueue(this.taskId(), queue);
    });
    // An agent that waits for an answer tells nothing else, so that a new window hears of it here.
    effect(() => {
      if (this.agentRequests().some(({ surface }) => surface === 'vibe')) {
        untracked(() => this.follow());
      }
    });
  }

  init(taskId: string): void {
    this.taskId.set(taskId);
    const closing = new AbortController();
    claimQueue(taskId, closing.signal, () => {
      this.prompts.restore(readQueue(taskId));
      this.hasKeptQueue.set(true);
    });
    const stops = [
      this.ipc.on(IPC_EVENTS.taskRefine, (state) => {
        if (state?.taskId === taskId) this.onRefine(state);
      }),
      this.ipc.on(IPC_EVENTS.agentRequest, (request) => {
        if (request?.scopeId === taskId) askFor(this.scrollRequest);
      }),
      this.requests.claim([taskId]),
    ];
    this.owner.onDestroy(() => {
      for (const stop of stops) stop();
      closing.abort();
      this.progress.end([]);
      clearTimeout(this.busyGuard);
    });
    this.requests.start();
  }

  async load(): Promise<void> {
    await Promise.all([this.loadHistory(), this.loadMemory()]);
  }

  async loadHistory(): Promise<void> {
    if (!this.taskId()) return;
    const endedBefore = this.endedRuns;
    const records = await this.tasks.vibeHistory(this.taskId());
    // The answer of a run that has ended meanwhile is stored now.
    if (endedBefore !== this.endedRuns) return this.loadHistory();
    this.chat.showHistory(records);
    this.showUndone(readUndone(this.taskId()));
    askFor(this.scrollRequest);
    const progress = this.tasks.refineByTask().get(this.taskId());
    const isUnanswered = records.at(-1)?.role === 'user';
    if (isUnanswered && progress?.status === 'running') this.onRefine(progress);
  }

  loadMemory(): Promise<void> {
    return this.memory.load(this.taskId());
  }

  saveMemory(note: MemoryDraft): Promise<void> {
    return this.memory.save(this.taskId(), note);
  }

  deleteMemory(id: string): Promise<void> {
    return this.memory.delete(this.taskId(), id);
  }

  /** Whichever way it was asked for: nothing brings the conversation back. */
  async clearChat(): Promise<void> {
    const isSure = await this.confirmService.confirm({
      title: 'Clear this chat?',
      message: 'The conversation is deleted, for the agent too. Files and project memory stay.',
      confirmText: 'Clear',
      danger: true,
    });
    if (!isSure) return;
    await this.tasks.vibeClear(this.taskId());
    this.chat.messages.set([]);
  }

  collapseMessage(id: number): void {
    const message = this.messages().find((each) => each.id === id);
    if (message) this.chat.change(id, { collapsed: !message.collapsed });
  }

  /** Sends the prompt, or lets it wait for its turn. */
  async submit(prompt: VibePrompt): Promise<void> {
    if (!prompt.text.trim() && prompt.attachments.length === 0) return;
    if (this.isFree()) await this.send(prompt);
    else this.enqueuePrompt(prompt);
  }

  enqueuePrompt(prompt: VibePrompt): boolean {
    return this.prompts.add(prompt);
  }

  removeQueued(id: string): void {
    this.prompts.remove(id);
    if (this.queue().length === 0) this.unpause();
  }

  updateQueued(id: string, change: Pick<VibePrompt, 'text' | 'attachments'>): void {
    this.prompts.change(id, change);
  }

  sendQueuedNow(id: string): void {
    this.prompts.moveFirst(id);
    this.resumeQueue();
  }

  resumeQueue(): void {
    this.unpause();
    this.drainQueue();
  }

  clearQueue(): void {
    this.prompts.entries.set([]);
    this.unpause();
  }

  /** No prompt is sent while the project is being built; */
  holdForProjectBuild(building: boolean): void {
    this.projectBuilds = building;
    if (building) this.prompts.paused.update((reason) => reason ?? 'project_build');
    else if (this.queuePaused() === 'project_build') this.resumeQueue();
  }

  /** nor while a workflow run of the task is under way. */
  holdForWorkflowRun(running: boolean): void {
    this.workflowRuns = running;
    this.drainQueue();
  }

  /** Lets the agent work on a prompt. How it gets on is told by events. */
  async send(prompt: VibePrompt): Promise<void> {
    // First of all: the next prompt has to wait, even one of the same moment.
    this.setBusy(true);
    const sent = { isStopped: false };
    this.sent = sent;
    const message = this.chat.addPrompt(prompt);
    const run = this.beginRun();
    askFor(this.scrollRequest);

    const recordId = prompt.recordId ?? (await this.keep(prompt));
    this.chat.change(message.id, { recordId });
    if (sent.isStopped) return this.finish('Agentic coding was cancelled.', 'error');
    try {
      const { text, attachments, providerId, model, approvalMode = null, view } = prompt;
      const state = await this.tasks.vibeAgentic(this.taskId(), {
        instruction: text || 'Process the attached files',
        attachments: [...attachments],
        providerId,
        model,
        approvalMode,
        view,
      });
      if (state.message === ALREADY_WORKING) {
        this.chat.remove(message.id, run.id);
        this.prompts.putBack({ ...prompt, recordId });
        this.follow();
      } else if (sent.isStopped) {
        // The first try came before there was anything to stop.
        await this.tasks.vibeCancel(this.taskId());
      }
    } catch (error) {
      this.finish(failureText(error, 'The agent could not be reached.'), 'error');
    }
  }

  /** Whoever stops something wants nothing else to begin at that moment. */
  pauseQueue(): void {
    if (this.queue().length > 0) this.prompts.paused.set('cancelled');
  }

  async cancel(): Promise<void> {
    this.pauseQueue();
    this.sent.isStopped = true;
    try {
      await this.tasks.vibeCancel(this.taskId());
    } catch {
      this.finish('Could not cancel the coding session.', 'error');
      return;
    }
    const run = this.chat.runningRun();
    if (run) this.chat.change(run.id, { text: 'Cancelling session…' });
  }

  /**
   * Brings the files back to a snapshot: to that from before a run, or to what was there when the run
   * was undone. Answers the files that stayed as they were.
   */
  async restore(commit: string): Promise<readonly string[]> {
    const outcome = await this.tasks.gitRestore(this.taskId(), commit);
    if (!outcome.success) throw new Error(outcome.error);
    this.showUndone(keepUndone(this.taskId(), commit, outcome.before));
    askFor(this.editRefreshRequest);
    askFor(this.treeReloadRequest);
    return outcome.left ?? [];
  }

  onRefine(state: TaskRefineState): void {
    if (state.status === 'running') {
      this.setBusy(true);
      if (state.message === ALREADY_WORKING) return;
      this.follow();
      this.progress.add(state.events);
      return;
    }
    const text = state.logs.join('\n') || state.message;
    this.finish(text, state.status === 'done' ? 'done' : 'error', state.events);
    askFor(this.treeReloadRequest);
    askFor(this.scrollRequest);
  }

  private showUndone(changes: UndoneChanges): void {
    for (const { id, events, undone } of this.messages()) {
      const now = changes.get(snapshotOf(events) ?? '');
      if (now !== undone) this.chat.change(id, { undone: now });
    }
  }

  private isFree(): boolean {
    return !this.busy() && !this.projectBuilds && !this.workflowRuns;
  }

  private unpause(): void {
    this.prompts.paused.set(this.projectBuilds ? 'project_build' : null);
  }

  private drainQueue(): void {
    if (!this.isFree() || this.queuePaused()) return;
    const next = this.prompts.takeFirst();
    if (next) void this.send(next);
  }

  /** Puts the prompt into the stored chat, and answers its record. */
  private async keep({ text, attachments }: VibePrompt): Promise<string | undefined> {
    const names = attachments.map(({ name }) => name).join(', ');
    try {
      const content = text || (names && `[${names}]`);
      return (await this.tasks.vibeSave(this.taskId(), 'user', content)).id;
    } catch {
      // The agent does not need it.
      return undefined;
    }
  }

  private beginRun(): VibeChatMessage {
    this.progress.begin();
    return this.chat.addRun();
  }

  /** Shows a run that began before this view, or in another window. */
  private follow(): void {
    this.setBusy(true);
    if (!this.chat.runningRun()) void this.showPromptOf(this.beginRun());
  }

  private async showPromptOf(run: VibeChatMessage): Promise<void> {
    const records = await this.tasks.vibeHistory(this.taskId()).catch(() => []);
    const isQueued = (id: string) => this.queue().some(({ recordId }) => recordId === id);
    const prompt = records.findLast(({ id, role }) => role === 'user' && !isQueued(id));
    if (prompt) this.chat.showPromptOf(run, prompt);
  }

  private finish(
    text: string,
    status: 'done' | 'error',
    latest: readonly TaskRefineEvent[] = [],
  ): void {
    this.endedRuns++;
    this.chat.endRun({ text, status, events: this.progress.end(latest) });
    this.setBusy(false);
    // The main process has kept the answer, and may have learned from it.
    this.loadMemory().catch(() => undefined);
    if (status === 'done') this.drainQueue();
    else if (this.queue().length > 0) {
      // Whoever has stopped the run knows why it ended.
      this.prompts.paused.update((reason) => (reason === 'cancelled' ? reason : 'failed'));
    }
  }

  /** A run that says nothing for long may have ended unheard, unless it waits for an answer. */
  private setBusy(busy: boolean): void {
    this.busy.set(busy);
    clearTimeout(this.busyGuard);
    if (!busy) return;
    const lookAgain = () => this.setBusy(this.agentRequests().length > 0);
    this.busyGuard = setTimeout(lookAgain, BUSY_TIMEOUT_MS);
  }
}

function askFor(request: { update(change: (count: number) => number): void }): void {
  request.update((count) => count + 1);
}
