import { Component, type OnInit, inject, signal, viewChild } from '@angular/core';

import { IconComponent } from '../../kit/icon/icon';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { ChatList } from './chats/chat-list';
import { ChatSidebarComponent } from './chats/chat-sidebar';
import { OpenChat } from './chats/open-chat';
import { ComposerComponent } from './composer/composer';
import { ChatContext } from './context/chat-context';
import { ConversationComponent } from './conversation/conversation';
import { WelcomeComponent } from './conversation/welcome';
import { TurnLimit } from './turns/turn-limit';

/** The chat in which anything can be asked. */
@Component({
  selector: 'qx-assistant',
  imports: [
    ChatSidebarComponent,
    ComposerComponent,
    ConversationComponent,
    IconComponent,
    PageHeaderComponent,
    WelcomeComponent,
  ],
  templateUrl: './assistant.html',
  styleUrl: './assistant.css',
})
export default class AssistantComponent implements OnInit {
  protected readonly list = inject(ChatList);
  protected readonly chat = inject(OpenChat);
  protected readonly limit = inject(TurnLimit);
  private readonly context = inject(ChatContext);

  protected readonly composer = viewChild.required(ComposerComponent);
  protected readonly showsHistory = signal(false);

  ngOnInit(): void {
    void this.start();
  }

  private async start(): Promise<void> {
    this.context.load();
    await this.list.refresh();
    const [first] = this.list.chats();
    if (first && this.chat.id() === null && this.chat.isEmpty()) await this.chat.open(first.id);
  }

  protected async startNew(): Promise<void> {
    await this.chat.startNew();
    this.composer().focus();
  }
}
