import { Injectable, signal } from '@angular/core';

import type { AgentRequest } from '#shared/agent/requests';
import type { VibeMemory } from '#shared/records/chat-coding';

import type {
  MemoryDraft,
  QueuePause,
  QueuedPrompt,
  VibeChatMessage,
  VibePrompt,
} from './vibe-chat';

/** The chat of one workspace view with its coding agent. */
@Injectable()
export class VibeSessionService {
  readonly messages = signal<readonly VibeChatMessage[]>([]);
  readonly memories = signal<readonly VibeMemory[]>([]);
  readonly busy = signal(false);
  readonly agentRequests = signal<readonly AgentRequest[]>([]);
  readonly queue = signal<readonly QueuedPrompt[]>([]);
  readonly queuePaused = signal<QueuePause | null>(null);

  /** Each count asks the workspace for something once more: to scroll the chat to its end, */
  readonly scrollRequest = signal(0);
  /** to show what the agent changed, */
  readonly editRefreshRequest = signal(0);
  /** to read the file tree again. */
  readonly treeReloadRequest = signal(0);

  init(_taskId: string): void {}
  async load(): Promise<void> {}
  async submit(_prompt: VibePrompt): Promise<void> {}
  async cancel(): Promise<void> {}
  async clearChat(): Promise<void> {}
  collapseMessage(_id: number): void {}

  async loadMemory(): Promise<void> {}
  async saveMemory(_memory: MemoryDraft): Promise<void> {}
  async deleteMemory(_id: string): Promise<void> {}

  sendQueuedNow(_id: string): void {}
  removeQueued(_id: string): void {}
  updateQueued(_id: string, _change: Pick<VibePrompt, 'text' | 'attachments'>): void {}
  resumeQueue(): void {}
  clearQueue(): void {}
  /** No prompt is sent while the project is being built; */
  holdForProjectBuild(_building: boolean): void {}
  /** nor while a workflow run of the task is under way. */
  holdForWorkflowRun(_running: boolean): void {}
}
