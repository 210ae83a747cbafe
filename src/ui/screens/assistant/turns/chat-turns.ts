import { Service, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { InputOf } from '#shared/commands/commands';
import {
  ASSISTANT_CANCELLED,
  type AssistantMessage,
  type AssistantReply,
} from '#shared/records/assistant';
import type { Attachment } from '#shared/records/attachment';

import { AgentActivityStore } from '../../../services/agent-activity-store';
import { failureText } from '../../../services/failure-text';
import { IpcClient, IpcError } from '../../../services/ipc-client';

/** Files can be large, so only those of the latest questions stay. */
const MOST_ASKED = 30;

/** A question on its way to its answer, or one that got none. */
export interface ChatTurn {
  /** The scope of what the assistant tells and asks meanwhile. */
  readonly operationId: string;
  readonly asked: AskedQuestion;
  /** The ids of the stored messages, once they are there. */
  readonly questionId?: string;
  readonly answerId?: string;
  /** When the question was stored. */
  readonly askedAt?: string;
  readonly state: 'running' | 'stopping' | 'stopped' | 'failed';
  /** What there is of an answer that was not finished. Only this window knows it. */
  readonly partial?: string;
  /** Why there is no answer. */
  readonly problem?: string;
  /** The window came later than the question, and has not heard how the answer begins. */
  readonly isRejoined?: boolean;
}

/** A question as this window shows it: the stored one has no files. */
export interface AskedQuestion {
  readonly text: string;
  readonly attachments: readonly Attachment[];
}

/** A question that was stored. */
export interface StoredQuestion extends AskedQuestion {
  readonly operationId: string;
  /** How it ended without an answer, once another question followed. */
  readonly turn?: ChatTurn;
}

/** What is known of an answer beside its text. */
export type AnswerNotes = Pick<AssistantReply, 'grounding' | 'staleHistoryDropped' | 'skillsUsed'>;

type Question = Omit<InputOf<'assistant:chat'>, 'sessionId' | 'operationId'>;
type ById<Value> = ReadonlyMap<string, Value>;

/**
 * The questions that this window has asked, one at a time in each chat. They belong to their chats,
 * whichever of them is open, and go on when the page is left.
 */
@Service()
export class ChatTurns {
  private readonly ipc = inject(IpcClient);
  private readonly activity = inject(AgentActivityStore);
  private readonly state = {
    /** By the id of the chat. */
    turns: signal<ById<ChatTurn>>(new Map()),
    /** By the id of the stored question. */
    asked: signal<ById<StoredQuestion>>(new Map()),
    /** By the id of the stored answer. */
    notes: signal<ById<AnswerNotes>>(new Map()),
    isComplete: signal(false),
  };

  readonly asked = this.state.asked.asReadonly();
  readonly notes = this.state.notes.asReadonly();
  /** A question without a turn gets no answer any more. */
  readonly isComplete = this.state.isComplete.asReadonly();

  constructor() {
    this.activity.start();
    this.ipc.on(IPC_EVENTS.assistantMessageStored, (message) => this.follow(message));
    void this.rejoin();
  }

  of(chatId: string | null): ChatTurn | undefined {
    return this.state.turns().get(chatId ?? '');
  }

  isRunning(chatId: string | null): boolean {
    const state = this.of(chatId)?.state;
    return state === 'running' || state === 'stopping';
  }

  /** Resolves when there is an answer, or a reason for none. Never fails. */
  async ask(chatId: string, asked: AskedQuestion, question: Question): Promise<void> {
    if (this.isRunning(chatId)) return;
    const before = this.of(chatId);
    if (before?.questionId)
      this.keep(before.questionId, {
        ...before.asked,
        operationId: before.operationId,
        turn: before,
      });
    const operationId = crypto.randomUUID();
    this.put(chatId, { operationId, asked, state: 'running' });
    const input = { ...question, sessionId: chatId, operationId };
    await this.settle(chatId, operationId, this.ipc.invoke(IPC.assistant.chat, input));
  }

  /** Takes over what was asked before this window was loaded, or in another. */
  private async rejoin(): Promise<void> {
    this.state.isComplete.set(false);
    try {
      for (const { operationId, question } of await this.ipc.invoke(IPC.assistant.turns)) {
        const { id: questionId, sessionId, content, createdAt: askedAt } = question;
        if (!sessionId || this.isRunning(sessionId)) continue;
        const asked = { text: content, attachments: [] };
        const known = { operationId, asked, questionId, askedAt };
        this.put(sessionId, { ...known, state: 'running', isRejoined: true });
        const reply = this.ipc.invoke(IPC.assistant.rejoin, { operationId });
        void this.settle(sessionId, operationId, reply);
      }
      this.state.isComplete.set(true);
    } catch {
      // Answers are shown once they are stored.
    }
  }

  private async settle(
    chatId: string,
    operationId: string,
    reply: Promise<AssistantReply | null>,
  ): Promise<void> {
    try {
      const answer = await reply;
      const id = this.of(chatId)?.answerId;
      if (id && answer) {
        const { grounding, staleHistoryDropped, skillsUsed } = answer;
        const notes = { grounding, staleHistoryDropped, skillsUsed };
        this.state.notes.update((all) => new Map(all).set(id, notes));
      }
      this.put(chatId, undefined);
    } catch (error) {
      const wasStopped = error instanceof IpcError && error.code === ASSISTANT_CANCELLED;
      const partial = this.activity.forScope(operationId).modelText;
      const stopped = partial
        ? 'Stopped before the answer was complete.'
        : 'Stopped before a reply was generated.';
      this.change(chatId, {
        partial,
        state: wasStopped ? 'stopped' : 'failed',
        problem: wasStopped ? stopped : failureText(error, 'The assistant gave no answer.'),
      });
    } finally {
      this.activity.clear(operationId);
    }
  }

  async stop(chatId: string): Promise<void> {
    const turn = this.of(chatId);
    if (turn?.state !== 'running') return;
    this.change(chatId, { state: 'stopping' });
    try {
      await this.ipc.invoke(IPC.assistant.cancel, { operationId: turn.operationId });
    } catch {
      if (this.of(chatId)?.state === 'stopping') this.change(chatId, { state: 'running' });
    }
  }

  /** A turn of a chat that is gone. */
  forget(chatId: string): void {
    this.put(chatId, undefined);
  }

  /** The message of a turn that is stored now. Those of runs have turns of their own. */
  private follow({ id, sessionId, role, taskId, createdAt }: AssistantMessage): void {
    const turn = this.of(sessionId);
    if (!sessionId || taskId) return;
    if (role === 'user' && !this.isRunning(sessionId)) void this.rejoin();
    if (!turn) return;
    if (role === 'user') {
      if (turn.questionId || !this.isRunning(sessionId)) return;
      this.keep(id, { ...turn.asked, operationId: turn.operationId });
      this.change(sessionId, { questionId: id, askedAt: createdAt });
    } else if (turn.askedAt && createdAt >= turn.askedAt) {
      // Else the user has changed an earlier answer.
      if (this.isRunning(sessionId)) this.change(sessionId, { answerId: id });
      // The window had given up waiting.
      else this.forget(sessionId);
    }
  }

  private keep(questionId: string, question: StoredQuestion): void {
    this.state.asked.update(
      (all) => new Map([...all, [questionId, question] as const].slice(-MOST_ASKED)),
    );
  }

  private change(chatId: string, changes: Partial<ChatTurn>): void {
    const turn = this.of(chatId);
    if (turn) this.put(chatId, { ...turn, ...changes });
  }

  private put(chatId: string, turn: ChatTurn | undefined): void {
    this.state.turns.update((all) => {
      const turns = new Map(all);
      if (turn) turns.set(chatId, turn);
      else turns.delete(chatId);
      return turns;
    });
  }
}
