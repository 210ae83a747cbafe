import { characterStart } from '#shared/text/start-of';

import { cutText, withoutEmptyEnds } from './cut-text';

const TARGET = 1500;
/** What a passage repeats of the one before it, so that no thought is cut in two. */
const OVERLAP = 180;
/** Tables and logs have no sentences. More than this without one is cut at the ends of its lines. */
const LONGEST_SENTENCE = 4000;

/** The letter is looked for first: long runs of space would take minutes. */
const SENTENCE_STARTS = /(?=\S)(?<=[.!?]\s+)/;

/**
 * Cuts the text of a file into passages along its headings and paragraphs. Each begins with a line
 * that names its place, which answers can cite.
 */
export function chunkFile(text: string, uri: string, pages?: number): string[] {
  const place = pages === undefined ? uri : `${uri}, pages: ${pages}`;
  return chunkSemantic(text).map((chunk, at) => `[source: ${place}, chunk: ${at + 1}]\n${chunk}`);
}

/** The text of a passage without the line that names its place. */
export const withoutPlace = (passage: string) => passage.replace(/^\[source: .*\]\n/, '');

function chunkSemantic(text: string): string[] {
  const blocks = text
    .replaceAll('\r\n', '\n')
    .split(/\n{2,}|\n(?=#{1,6}\s)/)
    .map(withoutEmptyEnds)
    .filter(Boolean);
  const chunks: string[] = [];
  let chunk = '';
  for (const block of blocks) {
    if (block.length > TARGET) {
      chunks.push(chunk, ...splitLongBlock(block));
      chunk = '';
    } else if (chunk && chunk.length + block.length + 2 > TARGET) {
      chunks.push(chunk);
      chunk = overlapTail(chunk) + block;
    } else {
      chunk = chunk ? `${chunk}\n\n${block}` : block;
    }
  }
  return [...chunks, chunk].map(withoutEmptyEnds).filter(Boolean);
}

function splitLongBlock(block: string): string[] {
  const pieces: string[] = [];
  let piece = '';
  for (const sentence of block.split(SENTENCE_STARTS)) {
    if (sentence.length > LONGEST_SENTENCE) {
      pieces.push(piece, ...cutText(sentence, TARGET));
      piece = '';
    } else if (piece && piece.length + sentence.length > TARGET) {
      pieces.push(piece);
      piece = overlapTail(piece) + sentence;
    } else {
      piece += sentence;
    }
  }
  return [...pieces, piece];
}

const overlapTail = (chunk: string) =>
  `${chunk.slice(characterStart(chunk, Math.max(0, chunk.length - OVERLAP))).trimEnd()}\n\n`;
