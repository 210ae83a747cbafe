import { itemText, specLines } from './spec-lines';

/** A sentence of a spec, with its place. */
export interface SpecSentence {
  readonly text: string;
  /** The title of the nearest heading. */
  readonly heading: string;
  /** Whether it stands in a list or a code block. */
  readonly isListed: boolean;
  /** Of what is listed: the words before the list, such as "Create these files:". */
  readonly intro: string;
}

const FENCE = /^\s*(?:`{3}|~{3})/;
/** The dots of "e.g." end nothing. */
const SENTENCE_END = /(?<=[.!?])(?<!\.\p{L}\.)\s+(?!\p{Ll})|(?<=[。！？])/u;

export function specSentences(content: string): SpecSentence[] {
  const sentences: SpecSentence[] = [];
  let heading = '';
  let intro = '';
  let text = '';
  let isListed = false;
  const end = () => {
    const parts = text
      .split(SENTENCE_END)
      .map((part) => part.trim())
      .filter(Boolean);
    const place = { heading, isListed, intro: isListed ? intro : '' };
    sentences.push(...parts.map((part) => ({ text: part, ...place })));
    const last = parts.at(-1);
    if (last && !isListed) intro = last.endsWith(':') ? last : '';
    text = '';
  };
  for (const line of specLines(content)) {
    const item = line.code ?? itemText(line.text);
    const isBreak = line.heading !== undefined || !line.text.trim() || FENCE.test(line.text);
    if (isBreak || item !== undefined) end();
    if (line.heading) {
      heading = line.heading.title;
      intro = '';
    }
    if (isBreak) continue;
    if (!text) isListed = item !== undefined;
    text += `${line.text}\n`;
  }
  end();
  return sentences;
}
