import type { AssistantMessage } from '#shared/records/assistant';

import type { AskedQuestion, ChatTurn, StoredQuestion } from './chat-turns';

/** A question with its answers. */
export interface Exchange {
  /** Stays the same from the moment that the question was sent. */
  readonly key: string;
  /** Missing where a chat begins with an answer. */
  readonly question?: Question;
  readonly answers: readonly AssistantMessage[];
  /** The run that the question began. */
  readonly taskId?: string;
  /** The answer is on its way, or did not come. */
  readonly turn?: ChatTurn;
}

export interface Question extends Partial<Pick<AskedQuestion, 'attachments'>> {
  readonly text: string;
}

interface Chat {
  /** Oldest first. */
  readonly messages: readonly AssistantMessage[];
  readonly turn: ChatTurn | undefined;
  /** By the id of the stored question. */
  readonly asked: ReadonlyMap<string, StoredQuestion>;
}

/** The result of a run stands with what began it, whatever was asked meanwhile. */
export function exchangesOf({ messages, turn, asked }: Chat): readonly Exchange[] {
  const exchanges: (Exchange & { answers: AssistantMessage[] })[] = [];
  for (const message of messages) {
    const { id, role, content, taskId } = message;
    if (role === 'user') {
      const known = asked.get(id);
      const own = turn?.questionId === id ? turn : known?.turn;
      exchanges.push({
        key: known?.operationId ?? id,
        question: known ?? { text: content },
        answers: [],
        ...(taskId && { taskId }),
        ...(own && { turn: own }),
      });
      continue;
    }
    const exchange = taskId
      ? exchanges.find((each) => each.taskId === taskId)
      : exchanges.findLast((each) => !each.taskId);
    if (exchange) exchange.answers.push(message);
    else exchanges.push({ key: id, answers: [message] });
  }
  const isShown = exchanges.some((exchange) => exchange.turn === turn);
  if (turn && !isShown) {
    exchanges.push({ key: turn.operationId, question: turn.asked, answers: [], turn });
  }
  return exchanges;
}
