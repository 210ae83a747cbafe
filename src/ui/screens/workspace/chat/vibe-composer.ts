/*
 * Shows one task's chat from inputs and passes what the user asks for on through outputs, so
 * messages, queue and memories change here when the parent hands in new values. Computed signals
 * turn those inputs into what the template needs: turns, token count, whether a prompt would
 * queue. The state held here is small: the draft text, whether the memory panel is open, and
 * whether a stop was asked for. The public methods let the parent reach the prompt form and the
 * scrolling conversation, which are child views, so they need a rendered view.
 */
import { Component, computed, input, linkedSignal, output, signal, viewChild } from '@angular/core';

import type { AgentRequest } from '#shared/agent/requests';
import type { VibeMemory } from '#shared/records/chat-coding';
import type { GitFileStatus } from '#shared/records/git';

import { AgentRequestCardComponent } from '../../../kit/activity/requests/agent-request-card';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { MemoryPanelComponent } from './memory/memory-panel';
import { AgentRunComponent } from './messages/agent-run';
import { FollowEndDirective } from '../../../kit/chat/follow-end';
import type { AgentChange } from './messages/file-change';
import { LiveWorkComponent } from './messages/live-work';
import { sessionTokens } from './messages/session-tokens';
import { turnsOf } from './messages/turns';
import { UserPromptComponent } from '../../../kit/chat/user-prompt';
import { PromptFormComponent } from './prompt/prompt-form';
import { PromptQueuePanelComponent } from './queue/prompt-queue-panel';
import { MOST_QUEUED } from './session/prompt-queue';
import type {
  MemoryDraft,
  QueuePause,
  QueuedPrompt,
  VibeChatMessage,
  VibePrompt,
} from './vibe-chat';

const EXAMPLES = ['make the header sticky', 'fix the build error', 'add dark mode support'];

/** The conversation with the agent beside the code, and the field for the next prompt. */
@Component({
  selector: 'qx-vibe-chat',
  imports: [
    AgentRequestCardComponent,
    AgentRunComponent,
    FollowEndDirective,
    IconButtonComponent,
    IconComponent,
    LiveWorkComponent,
    MemoryPanelComponent,
    PromptFormComponent,
    PromptQueuePanelComponent,
    UserPromptComponent,
  ],
  templateUrl: './vibe-composer.html',
  styleUrl: './vibe-composer.css',
})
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
  readonly openStreamFile = output<AgentChange>();
  readonly queueSendNow = output<string>();
  readonly queueRemove = output<string>();
  /**
   * The narrow type leaves provider, model and the other settings of a queued prompt out of an
   * edit.
   */
  readonly queueEdited = output<Pick<QueuedPrompt, 'id' | 'text' | 'attachments'>>();
  readonly queueResume = output();
  readonly queueClear = output();
  readonly refreshMemory = output();
  readonly saveMemory = output<MemoryDraft>();
  readonly deleteMemory = output<string>();
  /**
   * Takes the number that identifies a chat message, whereas the queue outputs carry string ids.
   */
  readonly messageCollapse = output<number>();
  /** The commit that everything is to be set back to. */
  readonly rollbackRequested = output<string>();
  readonly retryRequested = output<string>();

  /** What stands in the field. */
  readonly draft = signal('');

  /**
   * A required query throws when it is read before the view exists, so nothing may call the form
   * from the constructor.
   */
  private readonly form = viewChild.required(PromptFormComponent);
  /**
   * Not required, unlike the form: when the query finds no conversation it yields undefined, and
   * the callers then do nothing.
   */
  private readonly conversation = viewChild(FollowEndDirective);

  protected readonly examples = EXAMPLES;
  protected readonly turns = computed(() => turnsOf(this.messages()));
  protected readonly memoryOpen = signal(false);
  /**
   * The lists are joined without merging, so a path that is in both appears twice, first with its
   * entry from gitChanges.
   */
  protected readonly gitFiles = computed(() => [...this.gitChanges(), ...this.gitStaged()]);
  /**
   * Stays undefined when there is no count; otherwise 12345 becomes "12,345", whatever the
   * language of the system.
   */
  protected readonly tokens = computed(() => sessionTokens(this.messages())?.toLocaleString('en'));
  protected readonly willQueue = computed(() => this.busy() || this.isRunning());
  protected readonly queueFull = computed(() => this.queuedPrompts().length >= MOST_QUEUED);
  /** Even when it has been silent for so long that the next prompt may be sent. */
  protected readonly isAtWork = computed(
    () => this.busy() || this.messages().at(-1)?.status === 'running',
  );
  /** The user has asked the agent to stop. */
  protected readonly isStopping = linkedSignal({ source: this.isAtWork, computation: () => false });
  /**
   * Oldest first. Answers and prompts without text are dropped: user "one", assistant "ok", user
   * "" gives ["one"].
   */
  protected readonly earlierPrompts = computed(() =>
    this.messages().flatMap(({ role, text }) => (role === 'user' && text ? [text] : [])),
  );

  /** Puts a reference to the active file into the field. */
  insertActiveFileContext(): void {
    this.form().insertActiveFile();
  }

  /** Shows the end of the conversation, unless the user reads further up. */
  scrollVibe(): void {
    this.conversation()?.onMore();
  }

  focusInput(): void {
    this.form().focus();
  }

  protected send(prompt: VibePrompt): void {
    this.memoryOpen.set(false);
    // Asked for before the prompt goes out, so that the conversation already follows its end when
    // the new messages arrive.
    this.conversation()?.follow();
    this.promptSent.emit(prompt);
  }

  /**
   * The flag is set at once and falls back to false when isAtWork changes. Further messages of the
   * same run leave isAtWork true and so do not reset it.
   */
  protected stop(): void {
    this.isStopping.set(true);
    this.cancelVibe.emit();
  }

  /**
   * Replaces whatever stands in the field and sends nothing, so the user can still edit the
   * example.
   */
  protected tryExample(example: string): void {
    this.draft.set(example);
    this.focusInput();
  }
}
