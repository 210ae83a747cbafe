import { languageOf, renderCodeBlock } from './code-block';
import { HOLDS_MARKUP, HeldMarkup, escapeHtml } from './held-markup';
import { renderInline } from './inline-markdown';
import { readItem, renderList } from './list';
import { beginsTable, renderTable } from './table';

export interface MarkdownOptions {
  /** Gives code blocks a header with buttons. */
  readonly interactive?: boolean;
  /** Lets wide tables scroll on a page of their own. */
  readonly document?: boolean;
  /** Shows pictures from the web as links: loading one tells its server what its address holds. */
  readonly linksPictures?: boolean;
  /** Pictures that are here already, by the addresses that stand for them, as addresses of data. */
  readonly pictures?: ReadonlyMap<string, string>;
}

/** The marks may stand anywhere in a line, but not around code within one line. */
const FENCED_BLOCK = /```([^`\n]*)(?:\n|$)([^]*?)```/g;
/** A model that was cut off leaves its last block open. */
const OPEN_BLOCK = /(?<=^[ \t]*)```([^`\n]*)(?:\n|$)([^]*)/m;
/** As the renderer writes it. Text from the source has no tags. */
const WEB_PICTURE = /<img src="(https?:[^"]*)" alt="([^"]*)"[^>]*>/gi;
const QUOTED = /^\s*>\s?/;

/**
 * Markdown as HTML that can stand in a page as it is: all text from the source is escaped, and every
 * address is of a harmless kind. What it doesn't know becomes a paragraph.
 */
export function renderMarkdown(
  source: string | null | undefined,
  { interactive = false, document = false, linksPictures = false, pictures }: MarkdownOptions = {},
): string {
  if (!source) return '';
  const blocks = new HeldMarkup();
  const holdBlock = (_: string, info: string, body: string, at: number, text: string) => {
    if (!body.trim()) return '';
    const code = body.replace(marginBefore(text, at), '');
    return blocks.hold(renderCodeBlock(languageOf(info), code, interactive));
  };
  const lines = source
    .replaceAll('\0', '')
    .replaceAll('\r\n', '\n')
    .replace(FENCED_BLOCK, holdBlock)
    .replace(OPEN_BLOCK, holdBlock)
    .split('\n');

  const html: string[] = [];
  for (let index = 0; index < lines.length;) {
    const line = lines[index] ?? '';
    const heading = /^(#{1,6})\s+(\S.*)$/.exec(line);
    const item = readItem(line);
    if (HOLDS_MARKUP.test(line)) {
      html.push(blocks.release(escapeHtml(line)));
      index++;
    } else if (heading) {
      const tag = `h${heading[1]?.length}`;
      html.push(`<${tag}>${renderInline(heading[2] ?? '')}</${tag}>`);
      index++;
    } else if (/^(?:-{3,}|\*{3,}|_{3,})$/.test(line.trim())) {
      html.push('<hr>');
      index++;
    } else if (QUOTED.test(line)) {
      const quoted: string[] = [];
      for (let text = line; QUOTED.test(text); text = lines[++index] ?? '') {
        quoted.push(renderInline(text.replace(QUOTED, '')));
      }
      html.push(`<blockquote><p>${quoted.join('<br>')}</p></blockquote>`);
    } else if (item) {
      const list = renderList(lines, index, item);
      html.push(list.html);
      index = list.next;
    } else if (beginsTable(lines, index)) {
      const table = renderTable(lines, index);
      html.push(document ? `<div class="md-table-wrap">${table.html}</div>` : table.html);
      index = table.next;
    } else {
      if (line.trim()) html.push(`<p>${renderInline(line)}</p>`);
      index++;
    }
  }
  const page = html.join('\n');
  if (!linksPictures) return page;
  return page.replaceAll(WEB_PICTURE, (_, address: string, alt: string) => {
    const picture = pictures?.get(address);
    return picture
      ? `<img src="${picture}" alt="${alt}">`
      : `<a href="${address}" target="_blank" rel="noopener">Picture: ${alt}</a>`;
  });
}

/** Finds what code is indented by because its marks are: in a list, for one. */
function marginBefore(text: string, at: number): RegExp {
  const before = text.slice(text.lastIndexOf('\n', at) + 1, at);
  return new RegExp(`^[ \\t]{0,${before.trim() ? 0 : before.length}}`, 'gm');
}
