import { standIn } from '../standin';

export const knowledgeService = standIn('The knowledge base', () => ({
  /** Grows with every addition, update or removal of knowledge. */
  version: 0,
  /** The best pieces for a question as Markdown, or the empty text when nothing fits. */
  contextFor: async (_query: string, _count = 5): Promise<string> => '',
  /** Keeps what worked, unless it is known. Never fails. */
  captureLesson(_text: string, _tags: readonly string[]): void {},
}));
