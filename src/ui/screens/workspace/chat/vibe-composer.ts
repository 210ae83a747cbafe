import { Component, input, output, signal } from '@angular/core';

import type { AgentRequest } from '#shared/agent/requests';
import type { VibeMemory } from '#shared/records/chat-coding';
import type { GitFileStatus } from '#shared/records/git';

import type {
  MemoryDraft,
  QueuePause,
  QueuedPrompt,
  VibeChatMessage,
  VibePrompt,
} from './vibe-chat';

/** The conversation with the agent beside the code, and the field for the next prompt. */
@Component({ selector: 'qx-vibe-chat', template: '' })
export class VibeComposerComponent {
  readonly taskId = input.required<string>();
  /** A workflow run of the task is under way. */
  readonly isRunning = input(false);
  readonly activePath = input<string | null>(null);
  readonly gitChanges = input<readonly GitFileStatus[]>([]);
  readonly gitStaged = input<readonly GitFileStatus[]>([]);
  readonly messages = input<readonly VibeChatMessage[]>([]);
  readonly memories = input<readonly VibeMemory[]>([]);
  readonly busy = input(false);
  readonly agentRequests = input<readonly AgentRequest[]>([]);
  readonly queuedPrompts = input<readonly QueuedPrompt[]>([]);
  readonly queuePaused = input<QueuePause | null>(null);

  readonly promptSent = output<VibePrompt>();
  readonly clearVibe = output();
  readonly cancelVibe = output();
  readonly openStreamFile = output<string>();
  readonly queueSendNow = output<string>();
  readonly queueRemove = output<string>();
  readonly queueEdited = output<Pick<QueuedPrompt, 'id' | 'text' | 'attachments'>>();
  readonly queueResume = output();
  readonly queueClear = output();
  readonly refreshMemory = output();
  readonly saveMemory = output<MemoryDraft>();
  readonly deleteMemory = output<string>();
  readonly messageCollapse = output<number>();
  /** The commit that everything is to be set back to. */
  readonly rollbackRequested = output<string>();
  readonly retryRequested = output<string>();

  /** What stands in the field. */
  readonly draft = signal('');

  /** Puts a reference to the active file into the field. */
  insertActiveFileContext(): void {}

  /** Shows the end of the conversation. */
  scrollVibe(): void {}

  focusInput(): void {}
}
