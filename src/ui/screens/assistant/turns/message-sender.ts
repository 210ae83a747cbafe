import { Service, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ApprovalMode } from '#shared/agent/policy';
import type { Attachment } from '#shared/records/attachment';
import { MENTION_MAX_REFS, type MentionRef } from '#shared/records/mention';
import type { Task } from '#shared/records/task';
import { startOf } from '#shared/text/start-of';

import { IpcClient } from '../../../services/ipc-client';
import { TaskStore } from '../../../services/task-store';
import { ToastService } from '../../../services/toast';
import { OpenChat } from '../chats/open-chat';
import { ChatContext } from '../context/chat-context';
import { ChatTurns } from './chat-turns';

const TASK_NAME_LENGTH = 60;

export interface OutgoingMessage {
  readonly text: string;
  readonly attachments: readonly Attachment[];
  readonly mentions: readonly MentionRef[];
  readonly providerId: string | null;
  readonly model: string | null;
  /** Null leaves it to the agent's own policy. */
  readonly approvalMode: ApprovalMode | null;
  /** The text with what its references stand for. */
  expanded(): Promise<string>;
}

/** Hands a message over: to the assistant, or to the workflow that the chat is about. */
@Service()
export class MessageSender {
  private readonly ipc = inject(IpcClient);
  private readonly chat = inject(OpenChat);
  private readonly context = inject(ChatContext);
  private readonly turns = inject(ChatTurns);
  private readonly tasks = inject(TaskStore);
  private readonly toasts = inject(ToastService);
  private readonly handingOver = signal(false);

  /** A message is being handed over. */
  readonly busy = this.handingOver.asReadonly();

  /** Resolves with whether the message is in the chat; else the user was told why. Never fails. */
  async send(message: OutgoingMessage): Promise<boolean> {
    if (this.busy()) return false;
    const selection = this.context.selection();
    if (selection && !this.context.knows(selection)) {
      this.chat.setContext(null);
      const what = 'What it was about no longer exists. Send it again to ask without that.';
      this.toasts.warning('Message Not Sent', what);
      return false;
    }
    const isDone = await this.toasts.once(this.handingOver, 'Message Not Sent', async () => {
      const workflow = this.context.workflow();
      // Before anything is sent: without its id, the message would go to the chat last changed.
      const chatId = await this.chat.ensureStored();
      if (workflow) await this.startRun(chatId, workflow.id, message);
      else void this.ask(chatId, message);
      return true;
    });
    return isDone ?? false;
  }

  /** Keeps what a run was asked. The main process adds how it ended. */
  async recordRun(chatId: string, content: string, { id }: Task, title?: string): Promise<void> {
    await this.ipc.invoke(IPC.assistant.sessionAppend, {
      sessionId: chatId,
      role: 'user',
      content,
      taskId: id,
      ...(title && { title }),
    });
  }

  private ask(chatId: string, message: OutgoingMessage): Promise<void> {
    const { text, attachments, mentions, providerId, model, approvalMode } = message;
    const documentIds = this.context.documentIds();
    return this.turns.ask(
      chatId,
      { text: shownText(message), attachments },
      {
        message: text,
        attachments: [...attachments],
        mentions: mentions.slice(0, MENTION_MAX_REFS),
        providerId,
        model,
        approvalMode,
        projectPath: this.context.projectPath(),
        knowledgeDocumentId: this.context.document()?.id ?? null,
        ...(this.context.collection() && { knowledgeDocumentIds: [...documentIds] }),
      },
    );
  }

  private async startRun(
    chatId: string,
    workflowId: string,
    message: OutgoingMessage,
  ): Promise<void> {
    const { attachments, providerId, model, approvalMode } = message;
    const text = shownText(message);
    const workspaceRoot = this.context.projectPath();
    const task = await this.tasks.create({
      name: startOf(text, TASK_NAME_LENGTH) || 'Assistant message',
      workflowId,
      prompt: (await message.expanded()) || text,
      attachments: [...attachments],
      source: 'assistant',
      ...(providerId && { providerId }),
      ...(model && { model }),
      ...(workspaceRoot && { workspaceRoot }),
      ...(approvalMode && { input: { approvalMode } }),
    });
    await this.recordRun(chatId, text, task);
  }
}

/** A message of files alone names them. */
function shownText({ text, attachments }: Pick<OutgoingMessage, 'text' | 'attachments'>): string {
  const [file] = attachments;
  if (text || !file) return text;
  return attachments.length === 1
    ? `Attached file: ${file.name}`
    : `Attached ${attachments.length} files`;
}
