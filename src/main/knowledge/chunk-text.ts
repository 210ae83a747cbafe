import { cutText } from './cut-text';

const TARGET = 1200;

/** Cuts a text into passages: whole paragraphs, as many as fit, and the pieces of long ones. */
export function chunkText(text: string): string[] {
  const chunks: string[] = [];
  let chunk = '';
  const finish = () => {
    if (chunk) chunks.push(chunk);
    chunk = '';
  };
  for (const part of text.replaceAll('\r\n', '\n').split(/\n{2,}/)) {
    const paragraph = part.trim();
    if (!paragraph) continue;
    if (paragraph.length >= TARGET) {
      finish();
      chunks.push(...cutText(paragraph, TARGET));
      continue;
    }
    if (chunk.length + paragraph.length + 2 > TARGET) finish();
    chunk = chunk ? `${chunk}\n\n${paragraph}` : paragraph;
  }
  finish();
  return chunks;
}
