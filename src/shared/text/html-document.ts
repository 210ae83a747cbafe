import { encodeXmlText } from '#shared/templates/documents/xml-document';
import { INLINE_MARKS } from '#shared/text/inline-marks';
import type { DocumentSource } from '#shared/worker-calls/document';
import { parseExactJson } from '#shared/workflow/json-value';

/** On paper nobody can scroll: long lines go on below, and the page has its own margin. */
const STYLE = `
@page { margin: 0.6in }
body { margin: 24px; font: 14px/1.65 'Segoe UI', 'Helvetica Neue', Arial, sans-serif; color: #1f2430; overflow-wrap: break-word }
h1 { font-size: 26px; line-height: 1.3; margin: 0 0 16px }
h2 { font-size: 20px; line-height: 1.35; margin: 24px 0 12px; padding-bottom: 4px; border-bottom: 1px solid #d9dde5 }
h3 { font-size: 16px; margin: 20px 0 8px }
h1, h2, h3 { break-after: avoid }
p { margin: 8px 0 }
code { padding: 1px 4px; border-radius: 4px; background: #f0f2f5; font: 12.5px/1.5 Consolas, Menlo, monospace }
pre { padding: 14px; border-radius: 6px; background: #1f2430; color: #f3f4f6; font: 12.5px/1.5 Consolas, Menlo, monospace; overflow: auto; white-space: pre-wrap; overflow-wrap: anywhere }
pre code { padding: 0; background: none; color: inherit }
ul, ol { margin: 8px 0; padding-left: 24px }
a { color: #2563eb }
blockquote { margin: 12px 0; padding-left: 14px; border-left: 3px solid #d9dde5; color: #5b6475 }
table { width: 100%; border-collapse: collapse }
th, td { padding: 6px 10px; border: 1px solid #d9dde5; text-align: left }
th { background: #f3f4f6 }
@media print { body { margin: 0 } }
`.trim();

/** A whole page that shows the text. HTML stays as it is: whoever shows it lets no script run. */
export function toHtmlDocument(source: Omit<DocumentSource, 'title'>): string {
  return `<!doctype html><html><head><meta charset="utf-8"><style>${STYLE}</style></head><body>${bodyOf(source)}</body></html>`;
}

function bodyOf({ content, sourceFormat }: Omit<DocumentSource, 'title'>): string {
  if (sourceFormat === 'html') return content;
  if (sourceFormat === 'markdown') return markdownToHtml(content);
  const text = sourceFormat === 'json' ? indentJson(content) : content;
  return `<pre>${encodeXmlText(text)}</pre>`;
}

/** JSON with a line for each value; a text that is none stays as it is. */
export function indentJson(text: string): string {
  const value = parseExactJson(text);
  return value === undefined ? text : JSON.stringify(value, null, 2);
}

/** Headings, lists and paragraphs, a line each. */
export function markdownToHtml(markdown: string): string {
  const elements: string[] = [];
  let inList = false;
  const setList = (open: boolean) => {
    if (open !== inList) elements.push(open ? '<ul>' : '</ul>');
    inList = open;
  };
  for (const line of markdown.replaceAll('\r\n', '\n').split('\n')) {
    const heading = /^(#{1,6})\s+(.*)$/.exec(line);
    const item = /^\s*[-*+]\s+(.*)$/.exec(line);
    setList(item !== null);
    if (heading) {
      const [, { length: level } = '', text = ''] = heading;
      elements.push(`<h${level}>${inlineHtml(text)}</h${level}>`);
    } else if (item) elements.push(`<li>${inlineHtml(item[1] ?? '')}</li>`);
    else if (line.trim()) elements.push(`<p>${inlineHtml(line)}</p>`);
  }
  setList(false);
  return elements.join('\n');
}

function inlineHtml(text: string): string {
  // Most lines of long texts have nothing to change.
  if (!/[&<>*`[]/.test(text)) return text;
  const { bold, italic, code, link } = INLINE_MARKS;
  return encodeXmlText(text)
    .replace(bold, '<strong>$1</strong>')
    .replace(italic, '<em>$1</em>')
    .replace(code, '<code>$1</code>')
    .replace(
      link,
      (_, label: string, target: string) =>
        `<a href="${target.replaceAll('"', '&quot;')}">${label}</a>`,
    );
}
