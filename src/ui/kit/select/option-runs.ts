import type { SelectOption } from './select-option';

/** An option with its position in the full list, which a search does not change. */
export interface ListedOption<Value> {
  readonly option: SelectOption<Value>;
  readonly index: number;
}

/** Neighbouring options of one group. */
export interface OptionRun<Value> {
  readonly group: string | undefined;
  readonly options: readonly ListedOption<Value>[];
}

/** A run as far as it is drawn. */
export interface DrawnRun<Value> extends OptionRun<Value> {
  readonly hasHeading: boolean;
  /** How many options come before the drawn ones. */
  readonly before: number;
  /** The same for every part of a run. */
  readonly key: number | undefined;
}

/** Text without regard to case, accents and the blanks around it. */
export function normalise(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .trim();
}

/** What a search looks at. */
export function searchTextOf({ label, value, group }: SelectOption): string {
  return normalise(`${label} ${value ?? ''} ${group ?? ''}`);
}

export function runsOf<Value>(listed: readonly ListedOption<Value>[]): OptionRun<Value>[] {
  const runs: { group: string | undefined; options: ListedOption<Value>[] }[] = [];
  for (const entry of listed) {
    const group = entry.option.group || undefined;
    const last = runs.at(-1);
    if (last && last.group === group) last.options.push(entry);
    else runs.push({ group, options: [entry] });
  }
  return runs;
}

/** Rows are the headings and the options, from the top. */
export function countRows(runs: readonly OptionRun<unknown>[]): number {
  return runs.reduce((rows, run) => rows + (run.group ? 1 : 0) + run.options.length, 0);
}

/** The row of the option at a position of the full list, or -1 when it isn't there. */
export function rowOf(runs: readonly OptionRun<unknown>[], index: number): number {
  const run = runs.findIndex(({ options }) => options.some((entry) => entry.index === index));
  const position = runs[run]?.options.findIndex((entry) => entry.index === index) ?? 0;
  return run === -1 ? -1 : countRows(runs.slice(0, run)) + (runs[run]?.group ? 1 : 0) + position;
}

/** The runs cut to the rows from `start` up to, not including, `end`. */
export function cutRuns<Value>(
  runs: readonly OptionRun<Value>[],
  start: number,
  end: number,
): DrawnRun<Value>[] {
  const drawn: DrawnRun<Value>[] = [];
  let row = 0;
  let passed = 0;
  for (const { group, options } of runs) {
    const top = row;
    const first = group ? top + 1 : top;
    const cut = Math.max(0, start - first);
    row = first + options.length;
    if (row > start && top < end) {
      drawn.push({
        group,
        hasHeading: first > top && top >= start,
        key: options[0]?.index,
        before: passed + cut,
        options: options.slice(cut, Math.max(0, end - first)),
      });
    }
    passed += options.length;
  }
  return drawn;
}
