import type { ConflictBlock } from '../../../../kit/code-editor/text-marks';

export type ConflictSide = 'current' | 'incoming' | 'both';

const START = /^<{7}(?:\s|$)/;
const BASE = /^\|{7}(?:\s|$)/;
// The end of a line in a text from Windows still has its carriage return.
const SEPARATOR = /^={7}\r?$/;
const END = /^>{7}(?:\s|$)/;

/** The conflicts of a text, in its order. What has no separator or no end is ordinary text. */
export function parseConflictBlocks(text: string): ConflictBlock[] {
  // Nearly every text ends here.
  if (!text.includes('<<<<<<<')) return [];
  const lines = text.split('\n');
  const blocks: ConflictBlock[] = [];
  for (let line = 0; line < lines.length; line++) {
    const block = START.test(lines[line] ?? '') && readBlock(lines, line);
    if (!block) continue;
    blocks.push(block);
    line = block.endLine;
  }
  return blocks;
}

function readBlock(lines: readonly string[], startLine: number): ConflictBlock | undefined {
  let baseLine: number | undefined;
  let separatorLine: number | undefined;
  for (let index = startLine + 1; index < lines.length; index++) {
    const line = lines[index] ?? '';
    if (START.test(line)) return undefined;
    if (separatorLine === undefined) {
      if (BASE.test(line)) baseLine = index;
      else if (SEPARATOR.test(line)) separatorLine = index;
    } else if (END.test(line)) {
      return { startLine, baseLine, separatorLine, endLine: index };
    }
  }
  return undefined;
}

/** The text with one conflict settled. */
export function resolveConflictBlock(
  text: string,
  { startLine, baseLine, separatorLine, endLine }: ConflictBlock,
  side: ConflictSide,
): string {
  const lines = text.split('\n');
  const current = lines.slice(startLine + 1, baseLine ?? separatorLine);
  const incoming = lines.slice(separatorLine + 1, endLine);
  const kept = { current, incoming, both: [...current, ...incoming] }[side];
  return [...lines.slice(0, startLine), ...kept, ...lines.slice(endLine + 1)].join('\n');
}
