/*
 * Pins, renames and deletes a single chat on behalf of the list's rows. Changes go through
 * ChatList, which sends the request first and alters its own rows only after an answer, so a
 * rejected request leaves the row as it was and ends here as a toast. Deleting also reaches into
 * ChatTurns and OpenChat, because the chat may be the one on the page.
 */
import { Service, inject } from '@angular/core';

import type { AssistantSession } from '#shared/records/assistant';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { ToastService } from '../../../services/toast';
import { ChatTurns } from '../turns/chat-turns';
import { ChatList } from './chat-list';
import { OpenChat } from './open-chat';

/** What can be done with a listed chat. Failures are told. */
@Service()
export class ChatActions {
  private readonly list = inject(ChatList);
  private readonly open = inject(OpenChat);
  private readonly turns = inject(ChatTurns);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);

  async togglePin({ id, isPinned }: AssistantSession): Promise<void> {
    try {
      await this.list.change({ id, isPinned: !isPinned });
    } catch {
      this.toasts.error('Update Failed', 'Could not update pin status.');
    }
  }

  async rename({ id, title }: AssistantSession, wanted: string): Promise<void> {
    const name = wanted.trim();
    // “ Plan ” for a chat titled “Plan” is the same name once trimmed, so nothing is sent.
    if (!name || name === title) return;
    try {
      await this.list.change({ id, title: name });
    } catch {
      this.toasts.error('Update Failed', 'Could not rename chat session.');
    }
  }

  /** Resolves with whether the chat is gone. */
  async remove({ id, title }: AssistantSession): Promise<boolean> {
    const agreed = await this.confirmations.confirm({
      title: 'Delete this chat?',
      message: `“${title}” and every message in it will be permanently removed. This cannot be undone.`,
      confirmText: 'Delete chat',
      danger: true,
    });
    if (!agreed) return false;
    // Read before the request: the deletion event may make OpenChat leave the chat meanwhile, and
    // its id would be null afterwards.
    const wasOpen = this.open.id() === id;
    try {
      await this.list.remove(id);
    } catch {
      this.toasts.error('Deletion Failed', 'Could not delete chat session.');
      return false;
    }
    this.turns.forget(id);
    // Unless the user has opened another meanwhile.
    if (wasOpen && [id, null].includes(this.open.id())) {
      // The list has dropped the deleted chat by now, so its first entry is another one, or
      // undefined when none is left.
      const [next] = this.list.chats();
      this.open.leave();
      if (next) void this.open.open(next.id);
    }
    this.toasts.success('Chat Deleted', 'The conversation history was removed.');
    return true;
  }
}
