import { decodeHTML } from 'entities/decode';

/** Elements that stand on lines of their own. */
const LINES = namesOf(
  'address article aside body caption center dd details div dl dt fieldset figcaption figure footer form header hr legend li main nav option section summary tbody tfoot thead title',
);
/** An empty line is around these, too. */
const PARAGRAPHS = namesOf('blockquote h1 h2 h3 h4 h5 h6 ol p pre table ul');

const TAG = /<(?:(\/?)([a-z][^\s/>]*)|[!?/])[^>]*>/gi;

/**
 * What people read on a page: a line for each paragraph, row and item, and a tab between the cells of
 * a row. It takes time in proportion to the page, whatever that holds.
 */
export function stripHtml(html: string): string {
  const page = ['<script', '<style', '<!--'].reduce(removeElements, html);
  const text = new PageText();
  const end = page.lastIndexOf('>') + 1;
  let start = 0;
  for (const { 0: tag, 1: slash, 2: name = '', index } of page.slice(0, end).matchAll(TAG)) {
    text.add(page.slice(start, index));
    start = index + tag.length;
    text.pass(name.toLowerCase(), slash === '/');
  }
  text.add(page.slice(start));
  return text.whole();
}

/** Puts texts together, with the space that the tags between them make. */
class PageText {
  private text = '';
  /** What comes before the next words. */
  private lines = 0;
  private tabs = 0;
  private hasBlank = false;
  private row: 'none' | 'begun' | 'hasCells' | 'hasWords' = 'none';
  private isPreformatted = false;

  pass(name: string, closes: boolean): void {
    if (name === 'pre') this.isPreformatted = !closes;
    if (name === 'tr') {
      this.breakLine(this.row === 'hasWords' ? 1 : Math.max(1, this.lines));
      this.row = closes ? 'none' : 'begun';
    } else if (name === 'td' || name === 'th') {
      if (!closes) this.beginCell();
    } else if (name === 'table') this.breakLine(2);
    else if (this.isAtCellStart()) return;
    else if (name === 'br') this.lines = Math.min(2, this.lines + 1);
    else if (PARAGRAPHS.has(name)) this.lines = 2;
    else if (LINES.has(name)) this.lines ||= 1;
  }

  add(markup: string): void {
    const text = markup.includes('&') ? decodeHTML(markup) : markup;
    const words = this.isPreformatted ? text : text.replace(/\s+/g, ' ').trim();
    if (/^\s/.test(text)) this.hasBlank = true;
    if (!words) return;
    const gap = '\n'.repeat(this.lines) + '\t'.repeat(this.tabs);
    this.text += (gap || (this.hasBlank && !this.isPreformatted ? ' ' : '')) + words;
    this.lines = this.tabs = 0;
    this.hasBlank = !this.isPreformatted && /\s$/.test(text);
    if (this.row !== 'none') this.row = 'hasWords';
  }

  whole(): string {
    const lines = this.text.split('\n').map((line) => line.trimEnd());
    return lines
      .join('\n')
      .replace(/\n{3,}/g, '\n\n')
      .trim();
  }

  /** The lines of a cell begin with its first word. */
  private isAtCellStart(): boolean {
    return this.tabs > 0 || this.row === 'begun' || this.row === 'hasCells';
  }

  private breakLine(lines: number): void {
    this.lines = lines;
    this.tabs = 0;
  }

  private beginCell(): void {
    if (this.row === 'begun') this.row = 'hasCells';
    else if (this.row !== 'none') this.tabs++;
    // The cell before may end with a paragraph.
    if (this.row === 'hasWords') this.lines = 0;
  }
}

function namesOf(names: string): ReadonlySet<string> {
  return new Set(names.split(' '));
}

/** Removes every element that begins so, up to the first end that follows it. */
function removeElements(html: string, opening: string): string {
  const begin = new RegExp(opening, 'gi');
  const end = opening === '<!--' ? /-->/g : new RegExp(`</${opening.slice(1)}>`, 'gi');
  let text = '';
  let kept = 0;
  for (let found = begin.exec(html); found; found = begin.exec(html)) {
    end.lastIndex = found.index;
    if (!end.test(html)) break;
    text += html.slice(kept, found.index);
    kept = begin.lastIndex = end.lastIndex;
  }
  return text + html.slice(kept);
}
