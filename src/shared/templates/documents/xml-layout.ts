/*
 * Reads a text as XML or HTML and writes it back indented. The tree from the validator passes
 * through two functions that call each other: one writes an element between its tags, the other
 * splits a list of parts into lines. Parts that share a line take a separate path that adds no
 * line breaks or margins, so the blanks between them survive.
 */
import {
  type FormatResult,
  joinLines,
  margin,
  written,
} from '#shared/templates/documents/format-result';
import {
  validateXml,
  VOID_HTML,
  type XmlMode,
  type XmlNode,
  type XmlPart,
} from '#shared/templates/documents/xml-document';

/** Elements whose white space counts. */
const KEPT_HTML = new Set(['pre', 'script', 'style', 'textarea']);

/** Elements that stand in a line of text. */
const INLINE_HTML = new Set(
  (
    'a abbr b bdi bdo br button cite code data del dfn em i img input ins kbd label mark meter ' +
    'output progress q ruby s samp select small span strong sub sup svg time u var wbr'
  ).split(' '),
);

/**
 * Lays the document out anew, one element per line. An element between texts stays where it is, as
 * the blanks around it may count.
 */
export function formatXml(text: string, indent = 2, mode: XmlMode = 'xml'): FormatResult {
  const reading = validateXml(text, mode);
  // A text that cannot be read ends here: the validator's result goes back with the mode as its
  // format.
  if (!reading.ok) return { ...reading, format: mode };
  return written(mode, () => joinLines(layOutAll(reading.content, indent, 0, mode === 'html')));
}

const isElement = (part: XmlPart): part is XmlNode => 'name' in part;
const isText = (part: XmlPart) => !isElement(part) && 'text' in part;
const isBlank = (part: XmlPart) => !isElement(part) && 'text' in part && !part.text.trim();

function layOut(node: XmlNode, indent: number, depth: number, isHtml: boolean): string {
  const start = margin(indent, depth);
  const { content } = node.source;
  // Stays empty in XML, so an element that happens to be called pre is laid out like any other
  // there.
  const kind = isHtml ? node.name.toLowerCase() : '';
  if (KEPT_HTML.has(kind)) return start + inOneLine(node, isHtml);
  // An element that holds nothing but blanks also ends here, and trimming leaves it empty.
  if (!content.some(lineBreaker(content, isHtml))) {
    return start + tag(node, write(content, isHtml).trim(), isHtml);
  }
  const lines = layOutAll(content, indent, depth + 1, isHtml);
  return start + tag(node, joinLines(['', ...lines, start]), isHtml);
}

/** Tells which parts stand in lines of their own. */
function lineBreaker(content: readonly XmlPart[], isHtml: boolean): (part: XmlPart) => boolean {
  const hasText = content.some((part) => isText(part) && !isBlank(part));
  // With text in the list, XML breaks nowhere and HTML only at elements outside the inline set. A
  // text, a b and a p in a div thus give two lines: text and b together, then p.
  return (part) =>
    hasText
      ? isHtml && isElement(part) && !INLINE_HTML.has(part.name.toLowerCase())
      : !isBlank(part);
}

function layOutAll(
  content: readonly XmlPart[],
  indent: number,
  depth: number,
  isHtml: boolean,
): string[] {
  const breaksLine = lineBreaker(content, isHtml);
  const lines: string[] = [];
  let line = '';
  const endLine = () => {
    // A run of blanks alone gives no line, which drops the old indentation between elements.
    if (line.trim()) lines.push(margin(indent, depth) + line.trim());
    line = '';
  };
  for (const part of content) {
    if (!breaksLine(part)) {
      line += write([part], isHtml);
      continue;
    }
    // What was gathered so far must go out first, or it would land behind this part.
    endLine();
    if (isElement(part)) {
      lines.push(layOut(part, indent, depth, isHtml));
    } else {
      line = write([part], isHtml);
      endLine();
    }
  }
  endLine();
  return lines;
}

const inOneLine = (node: XmlNode, isHtml: boolean): string =>
  tag(node, write(node.source.content, isHtml), isHtml);

const write = (parts: readonly XmlPart[], isHtml: boolean): string =>
  parts.reduce((text, part) => {
    if (isElement(part)) return text + inOneLine(part, isHtml);
    return text + ('aside' in part ? part.aside : part.text);
  }, '');

/** In HTML, only elements that never have content may do without a closing tag. */
function tag({ name, source }: XmlNode, content: string, isHtml: boolean): string {
  const attributes = Array.from(
    source.attributes,
    ([key, value]) => ` ${key}="${value.replaceAll('"', '&quot;')}"`,
  );
  const start = `<${name}${attributes.join('')}`;
  // An empty p in HTML keeps its closing tag; a br, or any empty element in XML, ends in a slash.
  const isClosed = content !== '' || (isHtml && !VOID_HTML.has(name.toLowerCase()));
  return isClosed ? `${start}>${content}</${name}>` : `${start} />`;
}
