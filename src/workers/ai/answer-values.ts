import { readByPath } from '#shared/ai/custom-protocol';

// What stands at a path of a provider's answer, such as "choices.0.message.content".

/** The empty text when there is none. */
export function textAt(answer: unknown, path: string): string {
  const text = readByPath(answer, path);
  return typeof text === 'string' ? text : '';
}

/** An empty list when there is none. */
export function listAt(answer: unknown, path: string): readonly unknown[] {
  const list = readByPath(answer, path);
  return Array.isArray(list) ? list : [];
}

/** The texts in a list of content blocks, without what the model thought before it answered. */
export function blockTextsAt(answer: unknown, path: string): string[] {
  return listAt(answer, path)
    .filter((block) => readByPath(block, 'thought') !== true)
    .map((block) => textAt(block, 'text'))
    .filter(Boolean);
}

/** A content that is either a text or a list of blocks. */
export function contentAt(answer: unknown, path: string): string {
  return textAt(answer, path) || blockTextsAt(answer, path).join('');
}

/** Null when the provider did not count them. */
export function tokensAt(answer: unknown, path: string): number | null {
  const count = readByPath(answer, path);
  return typeof count === 'number' ? count : null;
}
