import type { AiChatMessage, AiContentPart } from '#shared/ai/chat';

import { partsOf } from './images';

/** A conversation for protocols that keep the system's words apart from the turns. */
export interface Turns {
  /** All that the system says, in order. The empty text when it says nothing. */
  readonly system: string;
  readonly turns: readonly {
    readonly role: 'user' | 'assistant';
    readonly parts: readonly AiContentPart[];
  }[];
}

/** Stands where the oldest turns of a long conversation were left out. */
const LEFT_OUT: AiChatMessage = { role: 'user', content: '(Earlier messages are left out.)' };

/**
 * The conversation as the strictest servers want it: the user begins, then the roles take turns, and
 * no text is without a letter.
 */
export function inTurns(messages: readonly AiChatMessage[]): AiChatMessage[] {
  const turns: AiChatMessage[] = [];
  for (const message of messages) {
    if (partsOf(message).every((part) => part.type === 'text' && !part.text.trim())) continue;
    const last = turns.at(-1);
    if (last?.role === message.role) turns[turns.length - 1] = joined(last, message);
    else turns.push(message);
  }
  const first = turns.findIndex(({ role }) => role !== 'system');
  return turns[first]?.role === 'assistant' ? turns.toSpliced(first, 0, LEFT_OUT) : turns;
}

function joined(one: AiChatMessage, other: AiChatMessage): AiChatMessage {
  const areTexts = typeof one.content === 'string' && typeof other.content === 'string';
  const content = areTexts
    ? `${one.content}\n\n${other.content}`
    : [...partsOf(one), ...partsOf(other)];
  return { ...one, content };
}

export function toTurns(messages: readonly AiChatMessage[]): Turns {
  const system: string[] = [];
  const turns: Turns['turns'][number][] = [];
  for (const message of messages) {
    const { role } = message;
    const parts = partsOf(message).filter((part) => part.type !== 'text' || part.text.trim());
    if (role === 'system')
      system.push(...parts.flatMap((part) => (part.type === 'text' ? part.text : [])));
    else turns.push({ role, parts });
  }
  return { system: system.join('\n\n'), turns };
}
