import { standIn } from '../standin';

export const knowledgeService = standIn('The knowledge base', (missing) => ({
  /** Grows with every addition, update or removal of knowledge. */
  version: 0,
  /** Stores a text and starts to index it. */
  add: async (_document: {
    readonly title: string;
    readonly source?: 'manual' | 'file' | 'url' | 'lesson';
    readonly tags?: readonly string[];
    readonly content: string;
  }): Promise<unknown> => missing(),
  /** The best pieces for a question as Markdown, or the empty text when nothing fits. */
  contextFor: async (_query: string, _count = 5): Promise<string> => '',
  /** Keeps what worked, unless it is known. Never fails. */
  captureLesson(_text: string, _tags: readonly string[]): void {},
}));
