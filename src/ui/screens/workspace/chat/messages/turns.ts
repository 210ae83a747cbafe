import type { VibeChatMessage } from '../vibe-chat';

/** A prompt and what the agent did with it. */
export interface Turn {
  readonly id: number;
  /** Missing where a chat begins with an answer. */
  readonly prompt?: VibeChatMessage;
  readonly runs: readonly VibeChatMessage[];
}

export function turnsOf(messages: readonly VibeChatMessage[]): readonly Turn[] {
  const turns: (Turn & { runs: VibeChatMessage[] })[] = [];
  for (const message of messages) {
    const last = turns.at(-1);
    if (message.role === 'user') turns.push({ id: message.id, prompt: message, runs: [] });
    else if (last) last.runs.push(message);
    else turns.push({ id: message.id, runs: [message] });
  }
  return turns;
}
