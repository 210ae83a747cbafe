import type { AiChatMessage } from '#shared/ai/chat';
import { isLocalRuntime } from '#shared/ai/provider-defaults';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';

/** Their windows are small. */
const LOCAL_HISTORY_BUDGET_TOKENS = 6000;
const HISTORY_SHARE = 0.6;

/** Nobody counts tokens before the model does: about four characters make one. */
export const estimateTokens = (chars: number): number => Math.ceil(chars / 4);

/** How many tokens of a conversation every provider of the chain can take. */
export function agenticHistoryBudgetForChain(
  providers: readonly ResolvedProvider[],
  maxContextTokens: number,
): number {
  const budget = Math.floor(maxContextTokens * HISTORY_SHARE);
  return providers.some(isLocalRuntime) ? Math.min(budget, LOCAL_HISTORY_BUDGET_TOKENS) : budget;
}

interface TextMessage extends AiChatMessage {
  readonly content: string;
}

const CORRECTION = 'CORRECTION:';

/** The conversation with the model. Its instructions and the request are never removed. */
export class History {
  readonly #opening: readonly TextMessage[];
  readonly #later: TextMessage[] = [];

  constructor(instructions: string, request: string) {
    this.#opening = [
      { role: 'system', content: instructions },
      { role: 'user', content: request },
    ];
  }

  get messages(): readonly AiChatMessage[] {
    return [...this.#opening, ...this.#later];
  }

  get chars(): number {
    return [...this.#opening, ...this.#later].reduce((sum, { content }) => sum + content.length, 0);
  }

  /** Tells the model something, after the answer that it is about. */
  add(said: string, answer?: string): void {
    if (answer !== undefined) this.#later.push({ role: 'assistant', content: answer });
    this.#later.push({ role: 'user', content: said });
  }

  /** One correction is enough, however often the model needs it. */
  correct(how: string): void {
    const last = this.#later.at(-1);
    if (last?.role === 'user' && last.content.startsWith(CORRECTION)) this.#later.pop();
    this.add(`${CORRECTION} ${how}`);
  }

  /** Whether the model can still read this. */
  holds(text: string): boolean {
    return this.#later.some(({ content }) => content.includes(text));
  }

  /** Forgets the oldest turns until the rest fits. Answers how many messages that took. */
  prune(budgetTokens: number): number {
    const tokens = ({ content }: TextMessage) => estimateTokens(content.length);
    let total = [...this.#opening, ...this.#later].reduce((sum, each) => sum + tokens(each), 0);
    let removed = 0;
    while (total > budgetTokens && this.#later.length - removed > 2) {
      for (const message of this.#later.slice(removed, removed + 2)) total -= tokens(message);
      removed += 2;
    }
    this.#later.splice(0, removed);
    return removed;
  }
}
