import {
  Component,
  DestroyRef,
  type ElementRef,
  afterNextRender,
  computed,
  effect,
  inject,
  linkedSignal,
  untracked,
  viewChild,
} from '@angular/core';

import { FollowEndDirective } from '../../../kit/chat/follow-end';
import { UserPromptComponent } from '../../../kit/chat/user-prompt';
import { IconComponent } from '../../../kit/icon/icon';
import { isSettled } from '../../../services/task-list';
import { OpenChat } from '../chats/open-chat';
import { AppDock, submissionOf } from '../runs/app-dock';
import { ChatRunComponent } from '../runs/chat-run';
import { ChatRuns } from '../runs/chat-runs';
import { ChatTurns } from '../turns/chat-turns';
import type { Exchange } from '../turns/exchanges';
import { AnswerTextComponent } from './answer-text';
import { LiveAnswerComponent } from './live-answer';
import { StoredAnswerComponent } from './stored-answer';

/** Questions drawn at once: the end of a chat is what is looked at. The others follow. */
const FIRST_DRAWN = 2;
/** Leaves room for what the user does meanwhile. */
const PAUSE_MS = 20;
const MOST_READ_AGAIN = 12;

/** The questions of the open chat with their answers. */
@Component({
  selector: 'qx-conversation',
  imports: [
    AnswerTextComponent,
    ChatRunComponent,
    FollowEndDirective,
    IconComponent,
    LiveAnswerComponent,
    StoredAnswerComponent,
    UserPromptComponent,
  ],
  templateUrl: './conversation.html',
  styleUrl: './conversation.css',
})
export class ConversationComponent {
  protected readonly chat = inject(OpenChat);
  protected readonly dock = inject(AppDock);
  protected readonly turns = inject(ChatTurns);
  private readonly runs = inject(ChatRuns);
  private readonly end = viewChild.required(FollowEndDirective);

  private readonly messages = viewChild.required<ElementRef<HTMLElement>>('messages');

  private readonly drawn = linkedSignal({
    source: () => `${this.chat.id()} ${this.chat.loading()}`,
    computation: () => FIRST_DRAWN,
  });
  protected readonly isLong = computed(() => {
    const messages = this.chat
      .exchanges()
      .flatMap(({ question, answers }) => [question, ...answers]);
    return messages.length > MOST_READ_AGAIN;
  });
  protected readonly exchanges = computed(() => this.chat.exchanges().slice(-this.drawn()));

  constructor() {
    effect((onCleanup) => {
      if (this.drawn() >= this.chat.exchanges().length) return;
      const timer = setTimeout(() => this.drawn.update((count) => count + FIRST_DRAWN), PAUSE_MS);
      onCleanup(() => clearTimeout(timer));
    });
    // Answers grow while they are written, and what they hold is drawn later.
    const growth = new ResizeObserver(() => this.end().onMore());
    afterNextRender(() => growth.observe(this.messages().nativeElement));
    inject(DestroyRef).onDestroy(() => growth.disconnect());
    // Whoever asks wants to see the answer, wherever they were reading.
    const latest = computed(() => this.chat.exchanges().at(-1)?.key);
    effect(() => {
      this.chat.id();
      latest();
      untracked(() => this.follow());
    });
  }

  /** What the message gave to an app, once that has come to an end. */
  protected submissionOf({ taskId }: Exchange) {
    const run = this.runs.find(taskId);
    return run && isSettled(run) ? submissionOf(run) : undefined;
  }

  /** Shows the end, wherever the reader is. */
  follow(): void {
    this.end().follow();
  }
}
