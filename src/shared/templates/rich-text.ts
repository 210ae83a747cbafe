import { decodeReferences } from '#shared/templates/character-references';
import { readNumber } from '#shared/templates/values';
import { isRecord, type JsonRecord, plainText } from '#shared/workflow/json-value';

/** Turns the rich text of issue trackers and wikis, a tree of nodes or HTML, into plain formats. */

type Mode = 'markdown' | 'text';

interface AdfNode extends JsonRecord {
  readonly type: string;
}

const MAX_DEPTH = 50;

export function isAdfNode(value: unknown): value is AdfNode {
  return isRecord(value) && typeof value.type === 'string';
}

export function isAtlassianDocument(value: unknown): value is AdfNode {
  return isAdfNode(value) && value.type === 'doc' && Array.isArray(value.content);
}

export function richTextToMarkdown(value: unknown): string {
  return isAdfNode(value)
    ? withoutBlankRuns(renderAdf(value, 'markdown')).trim()
    : withoutNodes(value);
}

export function richTextToPlainText(value: unknown): string {
  return isAdfNode(value) ? tidyLines(renderAdf(value, 'text')) : withoutNodes(value);
}

function withoutNodes(value: unknown): string {
  if (typeof value === 'string') return htmlToPlainText(value);
  return typeof value === 'object' ? '' : plainText(value);
}

/** Writes a node from its children's text. Every type that is not here is its children. */
const NODES = new Map<string, (children: string, attrs: JsonRecord, markdown: boolean) => string>([
  ['paragraph', (children) => `${children}\n\n`],
  [
    'heading',
    (children, { level }, markdown) => {
      const marks = '#'.repeat(Math.min(Math.max(readNumber(level) || 2, 1), 6));
      return `${markdown ? `${marks} ` : ''}${children.trim()}\n\n`;
    },
  ],
  ['hardBreak', () => '\n'],
  ['rule', (_, __, markdown) => (markdown ? '\n---\n\n' : '\n')],
  [
    'blockquote',
    (children, _, markdown) =>
      `${markdown ? `> ${children.trim().replaceAll('\n', '\n> ')}` : children.trim()}\n\n`,
  ],
  [
    'codeBlock',
    (children, { language }, markdown) =>
      markdown
        ? `\n\`\`\`${plainText(language)}\n${children.trimEnd()}\n\`\`\`\n\n`
        : `${children.trim()}\n\n`,
  ],
  ['mention', (_, { text, displayName, id }) => plainText(text ?? displayName ?? id)],
  ['emoji', (_, { text, shortName }) => plainText(text ?? shortName)],
  ['inlineCard', (_, { url }) => plainText(url)],
  ['blockCard', (_, { url }) => plainText(url)],
  [
    'media',
    (_, { alt, id }) => (alt ? `[Attachment: ${plainText(alt)}]` : id ? '[Attachment]' : ''),
  ],
  ['table', (children) => `${children}\n`],
  ['tableRow', (children) => `${children.trimEnd()}\n`],
  ['tableCell', (children) => `${children.trim()}\t`],
  ['tableHeader', (children) => `${children.trim()}\t`],
]);

export function renderAdf(node: AdfNode, mode: Mode, depth = 0): string {
  if (depth > MAX_DEPTH) return '';
  if (node.type === 'text') return applyMarks(plainText(node.text), node.marks, mode);
  if (node.type === 'bulletList' || node.type === 'orderedList') {
    return `${renderList(node, mode, node.type === 'orderedList', depth)}\n`;
  }
  const children = renderChildren(node, mode, depth).join('');
  return NODES.get(node.type)?.(children, attributes(node), mode === 'markdown') ?? children;
}

export function renderList(node: AdfNode, mode: Mode, ordered: boolean, depth: number): string {
  const first = Math.max(readNumber(attributes(node).order) || 1, 1);
  return renderChildren(node, mode, depth)
    .map((item, index) => {
      const text = item.trim().replace(/\n+/g, '\n  ');
      return `${ordered ? `${first + index}.` : '-'} ${text}`;
    })
    .join('\n');
}

function renderChildren({ content }: AdfNode, mode: Mode, depth: number): string[] {
  const children = Array.isArray(content) ? content.filter(isAdfNode) : [];
  return children.map((child) => renderAdf(child, mode, depth + 1));
}

function attributes({ attrs }: JsonRecord): JsonRecord {
  return isRecord(attrs) ? attrs : {};
}

const MARKS = new Map([
  ['strong', '**'],
  ['em', '_'],
  ['strike', '~~'],
  ['code', '`'],
]);

/** Applies the marks from the inside out. */
export function applyMarks(text: string, marks: unknown, mode: Mode): string {
  if (mode === 'text' || !Array.isArray(marks)) return text;
  return marks.filter(isRecord).reduce((marked, mark) => {
    if (mark.type === 'link') {
      const address = plainText(attributes(mark).href).trim();
      return /^(?:https?|mailto):/i.test(address) ? `[${marked}](${address})` : marked;
    }
    const sign = MARKS.get(plainText(mark.type)) ?? '';
    return sign + marked + sign;
  }, text);
}

/**
 * The readable text of HTML. A text without markup comes back unchanged: "1 < 2 -> yes" has no tag.
 * Each kind is looked for by itself, so that a "<" before a tag does not hide it. The HTML may come from
 * anywhere: a tag that is never closed matches up to the end, which keeps the time in line with the
 * length.
 */
export function htmlToPlainText(html: string): string {
  if (!/[<&]/.test(html)) return html;
  const replaceWith = (replacement: string) => (tag: string, end: string) =>
    end ? replacement : tag;
  const text = withoutElements(withoutElements(html, 'script'), 'style')
    .replace(/<\s*br\b[^>]*(>?)/gi, replaceWith('\n'))
    .replace(/<\s*li\b[^>]*(>?)/gi, replaceWith('- '))
    .replace(CELL_END, ' | ')
    .replace(BLOCK_END, '\n')
    .replace(/<[a-z/!?][^>]*(>?)/gi, replaceWith(''));
  return tidyLines(decodeEntities(text).replaceAll('\r', ''));
}

const BLOCK_END =
  /<\s*\/\s*(?:p|div|section|article|header|footer|h[1-6]|li|ul|ol|blockquote|pre|tr)\s*>/gi;

/** Of each cell that another one follows. */
const CELL_END = /<\s*\/\s*t[dh]\s*>\s*(?=<\s*t[dh]\b)/gi;

/** Removes elements of this name with their content; one that is never closed stays. */
function withoutElements(html: string, name: string): string {
  const opening = new RegExp(`<\\s*${name}\\b[^>]*(>?)`, 'gi');
  const closing = new RegExp(`<\\s*/\\s*${name}\\s*>`, 'gi');
  let kept = '';
  let at = 0;
  for (let start = opening.exec(html); start?.[1]; start = opening.exec(html)) {
    closing.lastIndex = opening.lastIndex;
    if (!closing.exec(html)) break;
    kept += html.slice(at, start.index);
    at = opening.lastIndex = closing.lastIndex;
  }
  return kept + html.slice(at);
}

const ENTITIES = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  ['nbsp', ' '],
]);

export function decodeEntities(text: string): string {
  return decodeReferences(text, (name) => ENTITIES.get(name.toLowerCase()));
}

function tidyLines(text: string): string {
  // The look-behind keeps a long run of blanks from being tried at each of its blanks.
  return withoutBlankRuns(text.replace(/(?<![ \t])[ \t]+\n/g, '\n')).trim();
}

const withoutBlankRuns = (text: string) => text.replace(/\n{3,}/g, '\n\n');
