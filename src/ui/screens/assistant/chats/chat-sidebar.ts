import {
  Component,
  type ElementRef,
  afterNextRender,
  computed,
  inject,
  Injector,
  output,
  signal,
  viewChild,
} from '@angular/core';

import type { AssistantSession } from '#shared/records/assistant';

import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { ActionMenuComponent } from '../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../kit/menu/menu-entries';
import { LoaderComponent } from '../../../kit/small/loader';
import { ChatTurns } from '../turns/chat-turns';
import { ChatActions } from './chat-actions';
import { chatGroups } from './chat-groups';
import { ChatList } from './chat-list';
import { OpenChat } from './open-chat';

/** The stored chats. */
@Component({
  selector: 'qx-chat-sidebar',
  imports: [ActionMenuComponent, IconButtonComponent, LoaderComponent],
  templateUrl: './chat-sidebar.html',
  styleUrl: './chat-sidebar.css',
})
export class ChatSidebarComponent {
  protected readonly list = inject(ChatList);
  protected readonly open = inject(OpenChat);
  protected readonly turns = inject(ChatTurns);
  private readonly actions = inject(ChatActions);
  private readonly injector = inject(Injector);

  readonly hide = output();
  /** The user wants to write in a chat. */
  readonly chosen = output();

  private readonly field = viewChild<ElementRef<HTMLInputElement>>('field');
  protected readonly groups = computed(() => chatGroups(this.list.chats()));
  /** The chat that is being renamed. */
  protected readonly editedId = signal<string | null>(null);

  protected menuOf({ isPinned }: AssistantSession): readonly ActionMenuItem[] {
    return [
      { id: 'pin', label: isPinned ? 'Unpin' : 'Pin', icon: 'pin' },
      { id: 'rename', label: 'Rename', icon: 'edit' },
      { id: 'delete', label: 'Delete', icon: 'trash', danger: true, startsGroup: true },
    ];
  }

  protected act(chat: AssistantSession, action: string): void {
    if (action === 'pin') void this.actions.togglePin(chat);
    if (action === 'rename') this.edit(chat);
    if (action === 'delete') void this.actions.remove(chat);
  }

  protected show({ id }: AssistantSession): void {
    if (id !== this.open.id()) void this.open.open(id);
    this.chosen.emit();
  }

  protected async startNew(): Promise<void> {
    await this.open.startNew();
    this.chosen.emit();
  }

  protected edit({ id }: AssistantSession): void {
    this.editedId.set(id);
    afterNextRender(() => this.field()?.nativeElement.select(), { injector: this.injector });
  }

  /** The field closes first: it is left once, whichever way. */
  protected endEdit(chat: AssistantSession, title?: string): void {
    if (this.editedId() !== chat.id) return;
    this.editedId.set(null);
    if (title !== undefined) void this.actions.rename(chat, title);
  }
}
