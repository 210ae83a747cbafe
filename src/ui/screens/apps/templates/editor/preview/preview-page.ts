/*
 * Builds a whole HTML page as one string, styles included, in which a document is previewed. The
 * filled text becomes the body, rendered from Markdown unless the format is written in HTML, and
 * is then set into the page with the accent colour and font of the theme.
 */
import { renderMarkdown } from '../../../../../kit/markdown/render-markdown';
import { FORMATS, type TemplateFormat } from '../formats';
import type { DesignTheme } from './samples';

const PLACEHOLDER = '*Write on the left, and see your document here.*';

/** The filled template as a page of paper. */
export function documentPage(filled: string, format: TemplateFormat, theme: DesignTheme): string {
  const { label, source } = FORMATS[format];
  // Only an empty string brings the placeholder; text of nothing but spaces is kept.
  const text = filled || PLACEHOLDER;
  // Decided by the source and not by the format, so pdf and docx, which are written as `md`, are
  // rendered like markdown.
  const body = source === 'html' ? text : renderMarkdown(text);
  const isExport = format === 'pdf' || format === 'docx';
  // Stands before the article and not in it, so it shows above the paper and the first element of
  // the document keeps its rule for the top margin. For docx it reads `Word export preview`, which
  // the stylesheet sets in capitals.
  const badge = isExport ? `<div class="doc-badge">${label} export preview</div>` : '';
  return previewPageHtml(`${badge}<article class="paper">${body}</article>`, theme);
}

/**
 * Expects `body` to be finished HTML, as it is inserted unchanged.
 */
export function previewPageHtml(body: string, theme?: DesignTheme): string {
  // Colour and font go into the stylesheet as plain text and have to be valid CSS. The font ends a
  // `font` shorthand, so an invalid one would cost the whole declaration, size and line height
  // included.
  const accent = theme?.accentColor ?? '#00f2fe';
  const font = theme?.fontFamily ?? 'Inter, Segoe UI, Arial, sans-serif';
  return `<!doctype html><html lang="en"><head><meta charset="utf-8"><style>
*{box-sizing:border-box}
body{display:flex;flex-direction:column;min-height:calc(100vh - 24px);margin:12px;color:#e2e8f0;font:13px/1.6 ${font}}
.paper{flex:1 0 auto;padding:24px 28px;border:1px solid #cbd5e1;border-radius:6px;background:#fff;box-shadow:0 4px 16px #0003;color:#1e293b;overflow-wrap:anywhere}
.paper>:first-child{margin-top:0}
h1{margin:1.2em 0 .6em;padding-bottom:6px;border-bottom:2px solid ${accent};font-size:22px;line-height:1.3}
h2{margin:1.3em 0 .5em;padding-bottom:4px;border-bottom:1px solid #e2e8f0;font-size:17px;line-height:1.35}
h3{margin:1.2em 0 .4em;font-size:14px}
hr{margin:18px 0;border:0;border-top:1px solid #e2e8f0}
code{padding:1px 5px;border-radius:4px;background:#f1f5f9;font:12px ui-monospace,Consolas,monospace}
pre{overflow:auto;padding:12px;border-radius:6px;background:#f1f5f9}
pre code{padding:0}
blockquote{margin:12px 0;padding:6px 14px;border-left:4px solid ${accent};background:#f8fafc}
blockquote p{margin:0}
.doc-badge{margin:0 0 8px;color:${accent};font-size:11px;font-weight:700;letter-spacing:.08em;text-transform:uppercase}
.empty{color:#94a3b8}
img{max-width:100%}
table{width:100%;margin:12px 0;border-collapse:collapse}
.paper:has(>table){overflow-x:auto}
@media(width<440px){.paper{zoom:.85}}
@media(width<340px){.paper{zoom:.7}}
th,td{padding:6px 8px;overflow-wrap:break-word;border:1px solid #e2e8f0;text-align:left;vertical-align:top}
th{background:#f1f5f9;font-weight:700}
</style></head><body>${body}</body></html>`;
}
