import {
  Component,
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
import { OpenChat } from '../chats/open-chat';
import { LiveAnswerComponent } from './live-answer';
import { StoredAnswerComponent } from './stored-answer';

/** Questions drawn at once: the end of a chat is what is looked at. The others follow. */
const FIRST_DRAWN = 8;

/** The questions of the open chat with their answers. */
@Component({
  selector: 'qx-conversation',
  imports: [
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
  private readonly end = viewChild.required(FollowEndDirective);

  private readonly drawn = linkedSignal({
    source: () => `${this.chat.id()} ${this.chat.loading()}`,
    computation: () => FIRST_DRAWN,
  });
  protected readonly exchanges = computed(() => this.chat.exchanges().slice(-this.drawn()));

  constructor() {
    effect((onCleanup) => {
      if (this.drawn() >= this.chat.exchanges().length) return;
      const timer = setTimeout(() => this.drawn.update((count) => count * 2));
      onCleanup(() => clearTimeout(timer));
    });
    effect(() => {
      this.chat.exchanges();
      untracked(() => this.end().onMore());
    });
    effect(() => {
      this.chat.id();
      untracked(() => this.follow());
    });
  }

  /** Shows the end, wherever the reader is. */
  follow(): void {
    this.end().follow();
  }
}
