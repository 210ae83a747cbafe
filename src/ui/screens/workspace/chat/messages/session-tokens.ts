import type { VibeChatMessage } from '../vibe-chat';

/** The first one that a title has counts. */
const TOTALS = [/session total[^~]*?~?([\d,]+)/i, /~?([\d,]+)\s*total/i];

/** How many tokens the agent has used in its latest run, as its log tells. */
export function sessionTokens(messages: readonly VibeChatMessage[]): number | null {
  for (const { events = [] } of messages.toReversed()) {
    for (const { kind, title } of events.toReversed()) {
      const digits = kind === 'model' && totalIn(title);
      if (digits) return digits;
    }
  }
  return null;
}

function totalIn(title: string): number | undefined {
  for (const pattern of TOTALS) {
    const number = Number.parseInt(pattern.exec(title)?.[1]?.replaceAll(',', '') ?? '', 10);
    if (number > 0) return number;
  }
  return undefined;
}
