export interface DiffOperation {
  readonly type: 'same' | 'del' | 'add';
  readonly text: string;
}

export interface UnifiedRow {
  readonly lineNumOld?: number;
  readonly lineNumNew?: number;
  readonly type: DiffOperation['type'];
  readonly content: string;
}

export interface SplitCell {
  readonly lineNum: number;
  readonly type: DiffOperation['type'];
  readonly content: string;
}

/** The old text on the left, the new one on the right. */
export interface SplitRow {
  readonly left?: SplitCell;
  readonly right?: SplitCell;
}

export interface LineDiff {
  readonly stats: {
    readonly additions: number;
    readonly deletions: number;
    readonly unchanged: number;
  };
  readonly unified: readonly UnifiedRow[];
  readonly split: readonly SplitRow[];
}

/** Compares two texts line by line. All ways to end a line are equal. */
export function computeDiff(original = '', modified = ''): LineDiff {
  const operations = diffLines(normalizeLines(original), normalizeLines(modified));
  const count = (type: DiffOperation['type']) =>
    operations.filter((operation) => operation.type === type).length;
  return {
    stats: { additions: count('add'), deletions: count('del'), unchanged: count('same') },
    unified: buildUnifiedRows(operations),
    split: buildSplitRows(operations),
  };
}

export function normalizeLines(text: string): string[] {
  return text === '' ? [] : text.split(/\r\n|\r|\n/);
}

function buildUnifiedRows(operations: readonly DiffOperation[]): UnifiedRow[] {
  let lineNumOld = 1;
  let lineNumNew = 1;
  return operations.map(({ type, text: content }) => ({
    ...(type !== 'add' && { lineNumOld: lineNumOld++ }),
    ...(type !== 'del' && { lineNumNew: lineNumNew++ }),
    type,
    content,
  }));
}

/** Puts the lines of each changed block side by side. */
function buildSplitRows(operations: readonly DiffOperation[]): SplitRow[] {
  const rows: { left?: SplitCell; right?: SplitCell }[] = [];
  let left = 0;
  let right = 0;
  /** The rows of the current block, filled on each side from its first row on. */
  let block = { left: 0, right: 0 };
  for (const { type, text: content } of operations) {
    if (type === 'same') {
      rows.push({
        left: { lineNum: ++left, type, content },
        right: { lineNum: ++right, type, content },
      });
      block = { left: rows.length, right: rows.length };
    } else if (type === 'del') {
      (rows[block.left++] ??= {}).left = { lineNum: ++left, type, content };
    } else {
      (rows[block.right++] ??= {}).right = { lineNum: ++right, type, content };
    }
  }
  return rows;
}

/** How many lines an old and a new beginning have in common, in order. */
type CommonLines = (oldLines: number, newLines: number) => number;

/**
 * Aligns the lines by their longest common subsequence, read from the end: equal lines pair up as
 * soon as they meet, and of two equally good ways the one that adds a line last wins.
 */
function diffLines(old: readonly string[], now: readonly string[]): DiffOperation[] {
  const common = countCommonLines(old, now);
  if (!common) return replaceMiddle(old, now);
  const operations: DiffOperation[] = [];
  let i = old.length;
  let j = now.length;
  while (i > 0 || j > 0) {
    if (i > 0 && j > 0 && old[i - 1] === now[j - 1]) {
      operations.push({ type: 'same', text: old[--i] ?? '' });
      j--;
    } else if (j > 0 && (i === 0 || common(i, j - 1) >= common(i - 1, j))) {
      operations.push({ type: 'add', text: now[--j] ?? '' });
    } else {
      operations.push({ type: 'del', text: old[--i] ?? '' });
    }
  }
  return operations.reverse();
}

/** Bounds time and memory: so many cells take 24 MB. */
const MAX_TABLE_CELLS = 6_000_000;
const FIRST_REACH = 32;

/**
 * Fills a table of common lines, but only around its diagonal: texts that differ in `reach` lines
 * never pair lines whose numbers lie further apart. The reach grows until it covers all
 * differences. Null when there are too many of them.
 */
function countCommonLines(old: readonly string[], now: readonly string[]): CommonLines | null {
  const ids = new Map<string, number>();
  const idOf = (line: string) => {
    const id = ids.get(line) ?? ids.size;
    ids.set(line, id);
    return id;
  };
  const oldIds = Int32Array.from(old, idOf);
  const newIds = Int32Array.from(now, idOf);
  const longest = Math.max(old.length, now.length);
  const foreign = countForeign(oldIds, newIds) + countForeign(newIds, oldIds);

  for (let reach = Math.max(FIRST_REACH, foreign); ; reach *= 2) {
    // One more column than the band has: it stays 0 and stands for all cells outside.
    const width = 2 * Math.min(reach, longest) + 2;
    if ((old.length + 1) * width > MAX_TABLE_CELLS) return null;
    const table = fillBand(oldIds, newIds, width);
    const middle = width / 2 - 1;
    const common: CommonLines = (oldLines, newLines) => {
      const column = newLines - oldLines + middle;
      return column < 0 || column > 2 * middle ? -1 : (table[oldLines * width + column] ?? 0);
    };
    const differences = old.length + now.length - 2 * common(old.length, now.length);
    if (differences <= reach || reach >= longest) return common;
  }
}

/** How many lines do not occur in the other text at all. */
function countForeign(lines: Int32Array, others: Int32Array): number {
  const known = new Set(others);
  return lines.filter((line) => !known.has(line)).length;
}

/** Row i holds the columns i - reach to i + reach of the whole table. */
function fillBand(old: Int32Array, now: Int32Array, width: number): Int32Array {
  const table = new Int32Array((old.length + 1) * width);
  const reach = width / 2 - 1;
  for (let i = 1; i <= old.length; i++) {
    const line = old[i - 1];
    const last = Math.min(now.length, i + reach);
    let cell = i * width + Math.max(1, i - reach) - i + reach;
    let before = 0;
    for (let j = Math.max(1, i - reach); j <= last; j++, cell++) {
      const above = table[cell - width + 1] ?? 0;
      if (line === now[j - 1]) before = (table[cell - width] ?? 0) + 1;
      else if (above > before) before = above;
      table[cell] = before;
    }
  }
  return table;
}

/** Everything between the common beginning and the common end as one changed block. */
function replaceMiddle(old: readonly string[], now: readonly string[]): DiffOperation[] {
  const shorter = Math.min(old.length, now.length);
  let start = 0;
  while (start < shorter && old[start] === now[start]) start++;
  let end = 0;
  while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end++;
  const as = (type: DiffOperation['type'], lines: readonly string[]) =>
    lines.map((text) => ({ type, text }));
  return [
    ...as('same', old.slice(0, start)),
    ...as('del', old.slice(start, old.length - end)),
    ...as('add', now.slice(start, now.length - end)),
    ...as('same', old.slice(old.length - end)),
  ];
}
