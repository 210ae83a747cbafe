import { attribute } from './relationships';
import { decodeXml, tagsOf } from './xml-text';

/** What the cells of all sheets refer to. */
export interface SharedByCells {
  readonly texts: readonly string[];
  /** The styles that show a number as something else. */
  readonly styles: ReadonlyMap<string, Shown>;
  readonly startsIn1904: boolean;
}

/** A number stands for how many digits there are at least, as in a postal code with a 0 in front. */
type Shown = 'date' | 'time' | number;

interface Cell {
  readonly column: number;
  readonly type: string;
  readonly style: string;
}

/** The rows of a sheet as texts, with holes where a cell is empty. */
export function* readRows(xml: string, shared: SharedByCells): Generator<string[]> {
  let row: string[] = [];
  let cell: Cell = { column: -1, type: '', style: '' };
  for (const part of readTexts(xml, 'row|c', 'v|t')) {
    if (part.name === 'row') {
      if (part.closes) yield row;
      row = [];
      cell = { column: -1, type: '', style: '' };
    } else if (!part.closes) cell = readCell(part.attributes, cell.column + 1);
    else if (part.text) row[cell.column] = cellText(part.text, cell, shared);
  }
}

export function readSharedTexts(xml: string): string[] {
  const texts: string[] = [];
  for (const { closes, isEmpty, text } of readTexts(xml, 'si', 't')) {
    if (closes || isEmpty) texts.push(text);
  }
  return texts;
}

/** The tags of these elements; one that closes comes with all the text that its element holds. */
function* readTexts(xml: string, elements: string, holders: string) {
  const isHolder = new Set(holders.split('|'));
  let text = '';
  let start = 0;
  let isReadingAid = false;
  for (const tag of tagsOf(xml, `${elements}|${holders}|rPh`)) {
    if (tag.name === 'rPh') isReadingAid = !tag.closes;
    else if (!isHolder.has(tag.name)) {
      yield { ...tag, text };
      text = '';
    } else if (!tag.closes) start = tag.end;
    else if (!isReadingAid) text += decodeText(xml.slice(start, tag.start));
  }
}

/** Control characters are written as "_x000D_". */
const decodeText = (text: string) =>
  decodeXml(text).replace(/_x([\dA-Fa-f]{4})_/g, (_, code: string) =>
    String.fromCharCode(parseInt(code, 16)),
  );

/** A cell that does not say where it stands follows the one before. */
function readCell(attributes: string, next: number): Cell {
  const letters = /\sr=["']([A-Z]+)/.exec(attributes)?.[1];
  return {
    column: letters ? columnOf(letters) : next,
    type: /\st=["'](\w+)/.exec(attributes)?.[1] ?? 'n',
    style: /\ss=["'](\d+)/.exec(attributes)?.[1] ?? '0',
  };
}

const columnOf = (letters: string) =>
  Buffer.from(letters).reduce((column, letter) => column * 26 + letter - 64, 0) - 1;

function cellText(value: string, { type, style }: Cell, shared: SharedByCells): string {
  if (type === 's') return shared.texts[Number(value)] ?? '';
  if (type === 'b') return String(value === '1' || value === 'true');
  const number = Number(value);
  if (type !== 'n' || Number.isNaN(number)) return value;
  const shown = shared.styles.get(style);
  if (typeof shown === 'number' && Number.isInteger(number) && number >= 0) {
    return String(number).padStart(shown, '0');
  }
  if (shown === 'time' && Math.abs(number) < LONGEST_TIME) return timeOf(number);
  return (typeof shown === 'string' && dateOf(number, shared.startsIn1904)) || String(number);
}

const DAY_MS = 86_400_000;
/** In days. Beyond it, a cell that shows a time holds its date, too. */
const LONGEST_TIME = 10_000;

/** Workbooks count days from the end of 1899, or from 1904. */
function dateOf(days: number, startsIn1904: boolean): string | undefined {
  const start = startsIn1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30);
  const date = new Date(start + Math.round(days * DAY_MS));
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString();
}

/** "08:00" and "38:30", with the seconds only where there are some. */
function timeOf(days: number): string {
  const ms = Math.round(Math.abs(days) * DAY_MS);
  const rest = new Date(ms % 3_600_000).toISOString().slice(14, 23);
  const hours = String(Math.floor(ms / 3_600_000)).padStart(2, '0');
  return `${days < 0 ? '-' : ''}${hours}:${rest.replace(/\.000$/, '').replace(/:00$/, '')}`;
}

/** The formats of dates and times that every workbook has, as first and last number. */
const OWN_FORMATS: readonly (readonly [first: number, last: number, Shown])[] = [
  [14, 17, 'date'],
  [18, 21, 'time'],
  [22, 22, 'date'],
  [27, 31, 'date'],
  [32, 35, 'time'],
  [36, 36, 'date'],
  [45, 47, 'time'],
  [50, 58, 'date'],
];

export function readStyles(xml: string): Map<string, Shown> {
  const styles = new Map<string, Shown>();
  const formats = new Map<string, string>();
  let style = -1;
  for (const { name, closes, attributes } of tagsOf(xml, 'numFmt|cellXfs|xf')) {
    const format = attribute(attributes, 'numFmtId') ?? '0';
    if (name === 'numFmt') formats.set(format, attribute(attributes, 'formatCode') ?? '');
    else if (name === 'cellXfs') style = closes ? -1 : 0;
    else if (style >= 0 && !closes) {
      const shown = shownBy(Number(format), formats.get(format));
      if (shown) styles.set(String(style), shown);
      style++;
    }
  }
  return styles;
}

/**
 * Texts, colours and conditions in a format say nothing about what it shows, nor does the letter
 * behind "_" or "*", which only leaves room. "[h]" counts the hours beyond a day.
 */
function shownBy(id: number, code: string | undefined): Shown | undefined {
  if (code === undefined)
    return OWN_FORMATS.find(([first, last]) => id >= first && id <= last)?.[2];
  if (/^0{2,}$/.test(code)) return code.length;
  const letters = code.replace(/"[^"]*"|[\\_*].|\[(?!(?:h+|m+|s+)\])[^\]]*\]|General/gi, '');
  if (/[dy]/i.test(letters)) return 'date';
  if (/[hs]|\[m/i.test(letters)) return 'time';
  return /m/i.test(letters) ? 'date' : undefined;
}
