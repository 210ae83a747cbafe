/*
 * Finds a piece of HTML in a free text and splits the text into the page, its title and what
 * stands around it. Fenced blocks are tried first, even when bare markup stands before them. Only
 * if none fits is the text searched for an opening tag, whose end `regionEnd` finds with the tag
 * reader. Either way `extraction` trims the parts and leaves out empty surroundings.
 */
import { languageOf } from '../markdown/code-block';
import { elementEnd, nextTag, type Tag } from './html-tags';

/** A page found inside a text, with what stands around it. */
export interface HtmlExtraction {
  readonly isHtml: true;
  readonly html: string;
  readonly title: string;
  readonly leadingText?: string;
  readonly trailingText?: string;
}

const SHORTEST = 7;
const HTML_START =
  /<\s*(?:!doctype\s+html|(?:html|head|body|div|span|section|article|main|header|footer|nav|aside|table|form|button|input|label|select|textarea|figure|picture|details|dialog|template|svg|canvas|img|video|audio|style|h[1-6]|p|ul|ol))\b/i;
const FENCED_BLOCK = /```([^\n]*)\n?([^]*?)```/g;
const HTML_LANGUAGES = ['', 'html', 'htm', 'xml', 'svg'];

/** The first page or element of a text, such as an answer that explains the page it holds. */
export function extractHtmlDocument(source: unknown): HtmlExtraction | undefined {
  if (typeof source !== 'string') return undefined;
  const text = source.trim();
  if (text.length < SHORTEST) return undefined;

  for (const { 0: block, 1: info = '', 2: body = '', index } of text.matchAll(FENCED_BLOCK)) {
    // A block in another language doesn't count, even with tags in it. Those tags can still be
    // found below as bare text, and the fence then ends up in the surroundings.
    if (!HTML_LANGUAGES.includes(languageOf(info)) || !looksLikeHtml(body.trim())) continue;
    return extraction(body, text.slice(0, index), text.slice(index + block.length));
  }

  const start = HTML_START.exec(text)?.index;
  if (start === undefined) return undefined;
  const region = text.slice(start);
  const end = regionEnd(region);
  return looksLikeHtml(region.slice(0, end).trim())
    ? extraction(region.slice(0, end), text.slice(0, start), region.slice(end))
    : undefined;
}

function extraction(page: string, before: string, after: string): HtmlExtraction {
  const html = page.trim();
  const leadingText = before.trim();
  const trailingText = after.trim();
  return {
    isHtml: true,
    html,
    title: htmlDocumentTitle(html),
    ...(leadingText && { leadingText }),
    ...(trailingText && { trailingText }),
  };
}

const looksLikeHtml = (text: string): boolean =>
  text.length >= SHORTEST && text.includes('>') && HTML_START.test(text);

/** Where the page or element ends with which a text begins. Without an end, it is the whole text. */
function regionEnd(text: string): number {
  const endOf = (tag: Tag) => {
    const end = elementEnd(text, tag);
    // An element that is never closed takes the rest of the text.
    return end < 0 ? text.length : end;
  };
  const first = nextTag(text, 0);
  // A doctype encloses nothing, so the end comes from the first html after it, else head, else
  // body.
  const tag = first?.isDeclaration
    ? (opening(text, 'html', first.end) ??
      opening(text, 'head', first.end) ??
      opening(text, 'body', first.end))
    : first;
  if (!tag) return text.length;
  const end = endOf(tag);
  // A page without `<html>` may be a head and then a body: both belong to it, and only what
  // follows `</body>` is trailing text.
  const body = tag.name === 'head' && end < text.length ? opening(text, 'body', end) : undefined;
  return body ? endOf(body) : end;
}

function opening(text: string, name: string, from: number): Tag | undefined {
  let tag = nextTag(text, from);
  while (tag && (tag.name !== name || tag.isClosing)) tag = nextTag(text, tag.end);
  return tag;
}

/** What a page calls itself, or "HTML". */
export function htmlDocumentTitle(html: string): string {
  for (const name of ['title', 'h1', 'h2', 'h3']) {
    const match = new RegExp(`<${name}(?:\\s[^>]*)?>([^<]*)</${name}\\s*>`, 'i').exec(html);
    // The first match decides, even a blank one. A heading with tags inside doesn't match, and the
    // next name gets its turn.
    if (match) return match[1]?.trim() || 'HTML';
  }
  return 'HTML';
}
