import { attribute } from './relationships';
import { decodeXml, tagsOf } from './xml-text';

/** What the cells of all sheets refer to. */
export interface SharedByCells {
  readonly texts: readonly string[];
  /** The styles that show a number as a date. */
  readonly dateStyles: ReadonlySet<string>;
  readonly startsIn1904: boolean;
}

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
  return (shared.dateStyles.has(style) && dateOf(number, shared.startsIn1904)) || String(number);
}

const DAY_MS = 86_400_000;

/** Workbooks count days from the end of 1899, or from 1904. */
function dateOf(days: number, startsIn1904: boolean): string | undefined {
  const start = startsIn1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30);
  const date = new Date(start + Math.round(days * DAY_MS));
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString();
}

/** The formats of dates and times that every workbook has, as first and last number. */
const DATE_FORMATS = [
  [14, 22],
  [27, 36],
  [45, 47],
  [50, 58],
] as const;

export function readDateStyles(xml: string): Set<string> {
  const dates = new Set<string>();
  const formats = new Map<string, string>();
  let style = -1;
  for (const { name, closes, attributes } of tagsOf(xml, 'numFmt|cellXfs|xf')) {
    const format = attribute(attributes, 'numFmtId') ?? '0';
    if (name === 'numFmt') formats.set(format, attribute(attributes, 'formatCode') ?? '');
    else if (name === 'cellXfs') style = closes ? -1 : 0;
    else if (style >= 0 && !closes) {
      if (isDateFormat(Number(format), formats.get(format))) dates.add(String(style));
      style++;
    }
  }
  return dates;
}

/** Texts, colours and conditions in a format say nothing about what it shows. */
function isDateFormat(id: number, code: string | undefined): boolean {
  if (code === undefined) return DATE_FORMATS.some(([first, last]) => id >= first && id <= last);
  return /[dmyhs]/i.test(code.replace(/"[^"]*"|\\.|\[[^\]]*\]|General/g, ''));
}
