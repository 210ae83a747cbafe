import { Service, computed, inject } from '@angular/core';

import { OpenChat } from '../chats/open-chat';
import { ChatContext } from '../context/chat-context';

/** Long chats answer slower and worse: from the first number on the user is told, and the second ends it. */
const QUESTIONS = { announced: 30, most: 50 };
const FINAL_COUNTDOWN = 3;

/** How many questions the open chat still takes. */
@Service()
export class TurnLimit {
  private readonly chat = inject(OpenChat);
  private readonly context = inject(ChatContext);
  private readonly asked = computed(
    () => this.chat.exchanges().filter(({ question }) => question).length,
  );

  readonly remaining = computed(() => Math.max(0, QUESTIONS.most - this.asked()));
  readonly isReached = computed(() => this.remaining() === 0);
  /** Nothing can be written now. */
  readonly takesNothing = computed(() => this.isReached() || this.context.appAwaitsRun());
  readonly isNear = computed(() => !this.isReached() && this.asked() >= QUESTIONS.announced);
  readonly isFinal = computed(() => this.isNear() && this.remaining() <= FINAL_COUNTDOWN);
}
