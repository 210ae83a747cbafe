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

/** The texts in a list of content blocks. */
export function blockTextsAt(answer: unknown, path: string): string[] {
  return listAt(answer, path)
    .map((block) => textAt(block, 'text'))
    .filter(Boolean);
}

/** Null when the provider did not count them. */
export function tokensAt(answer: unknown, path: string): number | null {
  const count = readByPath(answer, path);
  return typeof count === 'number' ? count : null;
}

export function isVector(value: unknown): value is number[] {
  return Array.isArray(value) && value.every(Number.isFinite);
}
