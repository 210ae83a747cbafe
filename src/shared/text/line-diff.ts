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

/** Whether the last line of a new beginning was added, as against an old beginning's last removed. */
type AddsLast = (oldLines: number, newLines: number) => boolean;

/**
 * Aligns the lines by their longest common subsequence, read from the end: equal lines pair up as
 * soon as they meet, and of two equally good ways the one that adds a line last wins.
 */
function diffLines(old: readonly string[], now: readonly string[]): DiffOperation[] {
  const addsLast = alignLines(old, now);
  if (!addsLast) return replaceMiddle(old, now);
  const operations: DiffOperation[] = [];
  let i = old.length;
  let j = now.length;
  while (i > 0 || j > 0) {
    if (i > 0 && j > 0 && old[i - 1] === now[j - 1]) {
      operations.push({ type: 'same', text: old[--i] ?? '' });
      j--;
    } else if (j > 0 && (i === 0 || addsLast(i, j))) {
      operations.push({ type: 'add', text: now[--j] ?? '' });
    } else {
      operations.push({ type: 'del', text: old[--i] ?? '' });
    }
  }
  return operations.reverse();
}

/** Bounds time and memory: each cell takes a byte. */
const MAX_TABLE_CELLS = 32_000_000;
const FIRST_REACH = 32;

/**
 * Fills a table of all pairs of beginnings, but only around its diagonal: texts of which `reach`
 * lines were removed or added never pair lines whose numbers lie further apart. The reach grows
 * until it covers all changes. Null when there are too many of them.
 */
function alignLines(old: readonly string[], now: readonly string[]): AddsLast | null {
  const ids = new Map<string, number>();
  const idOf = (line: string) => {
    const id = ids.get(line) ?? ids.size;
    ids.set(line, id);
    return id;
  };
  const oldIds = Int32Array.from(old, idOf);
  const newIds = Int32Array.from(now, idOf);
  const longest = Math.max(old.length, now.length);
  let reach = Math.max(
    Math.min(FIRST_REACH, longest),
    countForeign(oldIds, newIds),
    countForeign(newIds, oldIds),
  );
  for (;;) {
    const width = 2 * reach + 1;
    if ((old.length + 1) * width > MAX_TABLE_CELLS) return null;
    const { table, common } = fillBand(oldIds, newIds, reach);
    const changes = longest - common;
    if (changes <= reach) {
      return (oldLines, newLines) => table[oldLines * width + newLines - oldLines + reach] === 1;
    }
    reach = Math.min(2 * reach, changes);
  }
}

/** How many lines do not occur in the other text at all. */
function countForeign(lines: Int32Array, others: Int32Array): number {
  const known = new Set(others);
  return lines.filter((line) => !known.has(line)).length;
}

/**
 * Row i of the table stands for the columns i - reach to i + reach of the whole one. `common` is how
 * many lines the texts have in common, in order.
 */
function fillBand(
  old: Int32Array,
  now: Int32Array,
  reach: number,
): { table: Uint8Array; common: number } {
  const width = 2 * reach + 1;
  const table = new Uint8Array((old.length + 1) * width);
  /** The lines in common, for one row after the other. Nothing leads out of the band. */
  const common = new Int32Array(width + 1);
  common[width] = -1;
  for (let i = 1; i <= old.length; i++) {
    const line = old[i - 1];
    const last = Math.min(now.length, i + reach);
    let j = Math.max(1, i - reach);
    let column = j - i + reach;
    let before = column === 0 ? -1 : 0;
    for (; j <= last; j++, column++) {
      const above = common[column + 1] ?? 0;
      if (before >= above) table[i * width + column] = 1;
      else before = above;
      if (line === now[j - 1]) before = (common[column] ?? 0) + 1;
      common[column] = before;
    }
  }
  return { table, common: common[now.length - old.length + reach] ?? -1 };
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
