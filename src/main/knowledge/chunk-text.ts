import { cutText, withoutEmptyEnds } from './cut-text';

const TARGET = 1200;

export interface TextPassage {
  readonly content: string;
  /** What stood before it in its paragraph, when that was cut. All others follow an empty line. */
  readonly gap?: string;
}

/** Cuts a text into passages: whole paragraphs, as many as fit, and the pieces of long ones. */
export function chunkText(text: string): TextPassage[] {
  const passages: TextPassage[] = [];
  let passage = '';
  const finish = () => {
    if (passage) passages.push({ content: passage });
    passage = '';
  };
  for (const part of text.replaceAll('\r\n', '\n').split(/\n{2,}/)) {
    const paragraph = withoutEmptyEnds(part);
    if (!paragraph) continue;
    if (paragraph.length >= TARGET) {
      finish();
      passages.push(...cutParagraph(paragraph));
      continue;
    }
    if (passage.length + paragraph.length + 2 > TARGET) finish();
    passage = passage ? `${passage}\n\n${paragraph}` : paragraph;
  }
  finish();
  return passages;
}

function cutParagraph(paragraph: string): TextPassage[] {
  let end = 0;
  return cutText(paragraph, TARGET).map((content, at) => {
    const start = paragraph.indexOf(content, end);
    const gap = paragraph.slice(end, start);
    end = start + content.length;
    return at === 0 ? { content } : { content, gap };
  });
}
