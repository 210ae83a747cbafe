import type { AssistantGrounding } from '#shared/records/assistant';
import { counted } from '#shared/text/counted';

/** Where an answer comes from, in one sentence. Nothing where it comes from the model alone. */
export function groundingSummary(grounding: AssistantGrounding): string {
  const { documentTitle, mode, blocks, matched } = grounding;
  const source = documentTitle ? `“${documentTitle}”` : 'your knowledge base';
  switch (mode) {
    case 'semantic':
      return `Semantic search matched ${counted(matched, 'passage')} in ${source}.`;
    case 'lexical':
      return `Keyword search matched ${counted(matched, 'passage')} in ${source} — semantic search was unavailable for this query.`;
    case 'padded':
      return `Nothing in ${source} matched this question, so its opening ${counted(blocks, 'section')} were used instead.`;
    default:
      return '';
  }
}

/** Earlier messages that the model did not get. */
export function staleHistoryNotice(dropped: number): string {
  const [messages, were, they] =
    dropped === 1 ? ['message', 'was', 'it was'] : ['messages', 'were', 'they were'];
  return `${dropped} earlier ${messages} in this chat ${were} answered before the search index changed, so ${they} left out of this answer's context.`;
}
