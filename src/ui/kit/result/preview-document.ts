/*
 * Turns fragments, whole pages and Markdown into documents that a frame can show.
 * `buildPreviewDocument` lets `wholePage` fill in what is missing, then puts the content policy in
 * front when no response header carries it. A page with its own `<html>` gets only the viewport
 * and scroll bar styles, while a bare fragment is wrapped and gets base styles too. What
 * `markdownPage` returns already has an `<html>` tag, so it can take the same path without having
 * its reading styles mixed with the base ones.
 */
import { CANVAS_PREVIEW_CSP, CLOSED_PREVIEW_CSP } from '#shared/canvas-preview';

import { renderMarkdown } from '../markdown/render-markdown';

const CHARSET = '<meta charset="utf-8">';
const VIEWPORT = '<meta name="viewport" content="width=device-width, initial-scale=1">';

/** Scroll bars as around the frame. A page may bring its own. */
const SCROLL_BARS =
  '<style>::-webkit-scrollbar{width:11px;height:11px}::-webkit-scrollbar-thumb{border:3px solid transparent;border-radius:6px;background:#80808099 content-box}</style>';

const BODY_COLOR = /\bbody\s*\{[^}]{0,2000}?\bbackground(?:-color)?:\s*(#[\da-f]{3,8})\b/i;
/** Styles come first, and a page can be long. */
const MOST_SEARCHED = 20_000;

/** The scroll bar stands on the colour of the page, which CSS alone can't give it. */
function headFor(page: string): string {
  // Only a hex colour from a `body` rule near the start is taken, such as `#fafafa` from
  // `body{background:#fafafa}`. As the group admits nothing but hex digits after the sign, the
  // value can't end the style tag into which it is written.
  const color = BODY_COLOR.exec(page.slice(0, MOST_SEARCHED))?.[1];
  const ground = color ? `<style>::-webkit-scrollbar{background:${color}}</style>` : '';
  return VIEWPORT + SCROLL_BARS + ground;
}

const BASE_STYLE = `<style>
*{box-sizing:border-box}
html,body{margin:0;min-height:100%;background:#fff;color:#1f2328;font:14px/1.6 system-ui,sans-serif}
body{padding:1.5rem}
img,svg,video,canvas,iframe{max-width:100%;height:auto}
body>svg:only-child{display:block;max-height:calc(100vh - 3rem);margin:auto}
table{width:100%;border-collapse:collapse}
pre,code{font-family:ui-monospace,monospace}
</style>`;

const READING_STYLE = `<style>
*{box-sizing:border-box}
html,body{background:transparent}
body{max-width:800px;margin:1.5rem auto;padding:3rem 3.5rem;border-radius:8px;background:#fff;box-shadow:0 1px 3px #0f172a1f,0 8px 24px #0f172a14;color:#1e293b;font:15px/1.75 system-ui,sans-serif;overflow-wrap:break-word}
h1{margin:0 0 .6em;font-size:2.1em;font-weight:800;line-height:1.2}
h2{margin:1.6em 0 .6em;padding-bottom:.3em;border-bottom:1px solid #e2e8f0;font-size:1.5em;line-height:1.3}
h3{margin:1.4em 0 .5em;font-size:1.2em}
code{padding:.15em .35em;border-radius:4px;background:#f1f5f9;font:.9em ui-monospace,monospace}
pre{overflow-x:auto;padding:1rem 1.2rem;border-radius:8px;background:#0f172a;color:#e2e8f0;line-height:1.55}
pre code{padding:0;background:none}
a{color:#2563eb;text-decoration:none}
a:hover{text-decoration:underline}
blockquote{margin:1em 0;padding:.6em 1.1em;border-left:4px solid #94a3b8;background:#f8fafc}
blockquote p{margin:0}
ul,ol{padding-left:1.5em}
.task-list{list-style:none;padding-left:.2em}
img{max-width:100%}
table{width:100%;margin:1.2em 0;border:1px solid #e2e8f0;border-spacing:0;border-radius:10px;overflow:hidden}
th,td{padding:.55em .8em;border-bottom:1px solid #e2e8f0;text-align:left;vertical-align:top}
th{background:#f8fafc;font-weight:700}
tbody tr:last-child td{border-bottom:0}
@media (max-width:640px){body{margin:0;padding:1.5rem;border-radius:0;box-shadow:none}}
</style>`;

/** Markdown as a page that reads well. */
export const markdownPage = (source: string): string =>
  `<!doctype html><html lang="en"><head>${CHARSET}${SCROLL_BARS}${READING_STYLE}</head><body>${renderMarkdown(source)}</body></html>`;

/**
 * Makes a whole page of whatever HTML there is. Its content policy comes with the response that
 * serves it, or has to stand in the page itself: before everything else, or it comes too late.
 */
export function buildPreviewDocument(
  html: string,
  { csp, isClosed = false }: { csp: 'header' | 'meta'; isClosed?: boolean },
): string {
  const page = wholePage(html);
  // No page stays an empty string, even with `meta`: `createIsolatedPreview` tells by it that
  // there is nothing to publish.
  if (!page || csp === 'header') return page;
  const policy = isClosed ? CLOSED_PREVIEW_CSP : CANVAS_PREVIEW_CSP;
  // The parser opens html and head by itself for this meta. The page's own doctype is then
  // ignored, and its `<html>` tag only adds attributes.
  return `<!doctype html><meta http-equiv="Content-Security-Policy" content="${policy}">${page}`;
}

function wholePage(html: string): string {
  const given = html.trim();
  const hasPage = /<html[\s>]/i.test(given);
  // The wrapper brings a doctype, so a fragment loses its own. One that consists of nothing else
  // becomes empty and counts as no page.
  const text = hasPage ? given : given.replace(DOCTYPES, '');
  if (!text) return '';
  const everyHead = headFor(text);
  // Changes the first match only. A function gives the replacement, so a `$` in the inserted text
  // would have no special meaning.
  const insertAfter = (tag: RegExp, inserted: string) =>
    text.replace(tag, (found) => found + inserted);

  if (hasPage) {
    // Right after the opening tag, and so ahead of the page's own styles, which win at equal
    // specificity.
    return HEAD.test(text)
      ? insertAfter(HEAD, everyHead)
      : insertAfter(/<html(?:\s[^>]*)?>/i, `<head>${everyHead}</head>`);
  }
  const page = (content: string) => `<!doctype html><html lang="en">${content}</html>`;
  // Whoever brings a head brings the styles too, so there is no base style here.
  if (/^<head[\s>]/i.test(text)) return page(insertAfter(HEAD, everyHead));
  const head = `<head>${CHARSET}${everyHead}${BASE_STYLE}</head>`;
  // `<p>a</p>` gets a body around it, while a text that begins with `<body class="x">` keeps its
  // own tag and its attributes.
  return page(/^<body[\s>]/i.test(text) ? head + text : `${head}<body>${text}</body>`);
}

const DOCTYPES = /^(?:<!doctype\s+html[^>]*>\s*)+/i;
const HEAD = /<head(?:\s[^>]*)?>/i;
