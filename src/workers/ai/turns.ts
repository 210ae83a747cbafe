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
const LEFT_OUT = { type: 'text', text: '(Earlier messages are left out.)' } as const;

/** Such protocols refuse texts without a letter, and conversations that the model begins. */
export function toTurns(messages: readonly AiChatMessage[]): Turns {
  const system: string[] = [];
  const turns: Turns['turns'][number][] = [];
  for (const message of messages) {
    const { role } = message;
    const parts = partsOf(message).filter((part) => part.type !== 'text' || part.text.trim());
    if (role === 'system')
      system.push(...parts.flatMap((part) => (part.type === 'text' ? part.text : [])));
    else if (parts.length > 0) turns.push({ role, parts });
  }
  if (turns[0]?.role === 'assistant') turns.unshift({ role: 'user', parts: [LEFT_OUT] });
  return { system: system.join('\n\n'), turns };
}
