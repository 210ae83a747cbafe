import {
  joinLines,
  margin,
  NOTHING_TO_READ,
  type ParseFault,
} from '#shared/templates/documents/format-result';
import { ParseError, TextReader } from '#shared/templates/documents/text-reader';

/** Reads XML, and HTML that is as strict about its tags. HTML may be a piece of a page. */

export type XmlMode = 'xml' | 'html';

export interface XmlNode {
  readonly name: string;
  readonly attributes: ReadonlyMap<string, string>;
  readonly children: readonly XmlNode[];
  /** The element's own text, without that of its children. */
  readonly text: string;
  /** The element as it was written. */
  readonly source: {
    readonly attributes: ReadonlyMap<string, string>;
    readonly content: readonly XmlPart[];
  };
}

/** An element, a text, or a comment and the like. */
export type XmlPart = XmlNode | { readonly text: string } | { readonly aside: string };

export type XmlReading =
  | {
      readonly ok: true;
      /** In a piece of a page, the first of its elements. */
      readonly root: XmlNode;
      /** The root element, with comments and the like around it. */
      readonly content: readonly XmlPart[];
    }
  | { readonly ok: false; readonly error: ParseFault };

/** Elements without content and closing tag. */
export const VOID_HTML = new Set(
  'area base br col embed hr img input link meta param source track wbr'.split(' '),
);

/** Elements that hold a text and no others, whatever looks like a tag in it. */
const TEXT_HTML = new Set(['script', 'style', 'textarea', 'title']);

const ENTITIES = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  ['nbsp', '\u00a0'],
]);

const MAX_DEPTH = 1000;

/** What a name may begin with, and what may follow, as the standard lists it. */
const NAME_START = String.raw`:A-Z_a-z\u{c0}-\u{d6}\u{d8}-\u{f6}\u{f8}-\u{2ff}\u{370}-\u{37d}\u{37f}-\u{1fff}\u{200c}\u{200d}\u{2070}-\u{218f}\u{2c00}-\u{2fef}\u{3001}-\u{d7ff}\u{f900}-\u{fdcf}\u{fdf0}-\u{fffd}\u{10000}-\u{effff}`;
const NAME_PART = String.raw`${NAME_START}\-.0-9\u{b7}\u{300}-\u{36f}\u{203f}\u{2040}`;
const NAME = new RegExp(`[${NAME_PART}]+`, 'uy');
const NOT_IN_NAMES = new RegExp(`[^${NAME_PART}]`, 'gu');
const BEGINS_AS_NAME = new RegExp(`^[${NAME_START}]`, 'u');

export function validateXml(text: string, mode: XmlMode = 'xml'): XmlReading {
  if (!text.trim()) return { ok: false, error: NOTHING_TO_READ };
  try {
    return { ok: true, ...new XmlReader(text, mode === 'html').readDocument() };
  } catch (error) {
    if (!(error instanceof ParseError)) throw error;
    return { ok: false, error: error.faultIn(text) };
  }
}

/** What may stand between elements without being content, by its start. */
const ASIDES = [
  { start: /<!--/y, end: '-->', kind: 'A comment' },
  { start: /<\?/y, end: '?>', kind: 'A processing instruction' },
  { start: /<!doctype/iy, end: '>', kind: 'The doctype' },
];

class XmlReader extends TextReader {
  constructor(
    text: string,
    private readonly isHtml: boolean,
  ) {
    super(text);
  }

  readDocument() {
    const content: XmlPart[] = this.takeAsides();
    if (this.isAtEnd) this.fail('There is nothing to read', 0);
    const root = this.readElement(0);
    content.push(root);
    while (this.isHtml && !this.isAtEnd) {
      const text = this.take(/[^<]+/y);
      const aside = this.takeAside();
      if (text) content.push({ text });
      if (aside) content.push({ aside });
      else if (!this.isAtEnd) content.push(this.readElement(0));
    }
    content.push(...this.takeAsides());
    if (!this.isAtEnd) this.fail('There is content after the root element');
    return { root, content };
  }

  private readElement(depth: number): XmlNode {
    if (depth === MAX_DEPTH) this.fail(`Elements are nested more than ${MAX_DEPTH} levels deep`);
    if (!this.take(/</y)) this.fail('Expected an element');
    const name = this.readName();
    const written = this.readAttributes();
    const attributes = new Map(Array.from(written, ([key, value]) => [key, decodeEntities(value)]));
    const kind = this.isHtml ? name.toLowerCase() : '';
    const children: XmlNode[] = [];
    const content: XmlPart[] = [];
    let text = '';
    const addText = (source: string, value = decodeEntities(source)) => {
      content.push({ text: source });
      text += value;
    };
    if (this.take(/\/?>/y) !== '/>' && !VOID_HTML.has(kind)) {
      if (TEXT_HTML.has(kind)) addText(this.take(new RegExp(`[^]*?(?=</${kind}\\b|$)`, 'iy')));
      while (!this.take(/<\//y)) {
        if (this.isAtEnd) this.fail(`Element <${name}> is never closed`);
        if (this.take(/<!\[CDATA\[/y)) {
          const data = this.readUntil(']]>', 'A CDATA section is never closed', this.at - 9);
          addText(encodeXmlText(data), data);
        } else if (this.text[this.at] !== '<') {
          addText(this.take(/[^<]+/y));
        } else {
          const aside = this.takeAside();
          if (aside) {
            content.push({ aside });
          } else {
            const child = this.readElement(depth + 1);
            children.push(child);
            content.push(child);
          }
        }
      }
      this.readClosingName(name);
    }
    return {
      name,
      attributes,
      children,
      text: text.trim(),
      source: { attributes: written, content },
    };
  }

  private readClosingName(name: string): void {
    const closing = this.readName();
    this.take(/\s*/y);
    if (!this.take(/>/y)) this.fail(`Closing tag </${closing}> is missing its bracket`);
    if (closing !== name) this.fail(`Expected </${name}> but found </${closing}>`);
  }

  /** The values as they are written, but for their quotes. */
  private readAttributes(): Map<string, string> {
    const attributes = new Map<string, string>();
    for (;;) {
      this.take(/\s*/y);
      if (this.isAtEnd) this.fail('The document ended inside a tag');
      if (/^\/?>/.test(this.text.slice(this.at, this.at + 2))) return attributes;
      const name = this.readName();
      this.take(/\s*/y);
      attributes.set(
        name,
        this.take(/=/y) ? this.readAttributeValue(name) : this.withoutValue(name),
      );
    }
  }

  private readAttributeValue(name: string): string {
    this.take(/\s*/y);
    const quote = this.take(/["']/y);
    const bare = !quote && this.isHtml && this.take(/[^\s"'=<>`]+/y);
    if (bare) return bare;
    if (!quote) this.fail(`Attribute "${name}" must be quoted`);
    return this.readUntil(quote, `Attribute "${name}" is missing its closing quote`, this.at);
  }

  private withoutValue(name: string): string {
    if (!this.isHtml) this.fail(`Attribute "${name}" has no value`);
    return '';
  }

  private readName(): string {
    return this.take(NAME) || this.fail('Expected an element or attribute name');
  }

  /** Takes comments and the like, with the white space around them. */
  private takeAsides(): XmlPart[] {
    const asides: XmlPart[] = [];
    for (;;) {
      this.take(/\s*/y);
      const aside = this.takeAside();
      if (!aside) return asides;
      asides.push({ aside });
    }
  }

  private takeAside(): string {
    const start = this.at;
    const found = ASIDES.find((candidate) => this.take(candidate.start));
    if (found) this.readUntil(found.end, `${found.kind} is never closed`, start);
    return this.text.slice(start, this.at);
  }

  /** The text up to a mark, which is skipped. */
  private readUntil(mark: string, fault: string, faultOffset: number): string {
    const end = this.text.indexOf(mark, this.at);
    if (end < 0) this.fail(fault, faultOffset);
    const content = this.text.slice(this.at, end);
    this.at = end + mark.length;
    return content;
  }
}

/** Fails at a number that stands for no character. Unknown names stay as they are. */
export function decodeEntities(value: string): string {
  return value.replace(
    /&(?:#(x?[\da-f]+)|([a-z]+));/gi,
    (reference, number?: string, name = '') => {
      if (!number) return ENTITIES.get(name.toLowerCase()) ?? reference;
      const code = Number(/^x/i.test(number) ? `0${number}` : number);
      if (!Number.isInteger(code) || code > 0x10ffff) {
        throw new ParseError(`The reference "${reference}" stands for no character`);
      }
      return String.fromCodePoint(code);
    },
  );
}

export function encodeXmlText(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

export function encodeXmlAttribute(text: string): string {
  return encodeXmlText(text).replaceAll('"', '&quot;');
}

/** A name for an element or attribute, as near to the text as XML allows: "first name" has a blank. */
export function xmlName(text: string): string {
  const name = text.replace(NOT_IN_NAMES, '_');
  return BEGINS_AS_NAME.test(name) ? name : `_${name}`;
}

export function layOutElement(
  name: string,
  attributes: string,
  text: string,
  children: readonly string[],
  indent: number,
  depth: number,
): string {
  const start = `${margin(indent, depth)}<${name}${attributes}`;
  const content = encodeXmlText(text);
  if (children.length === 0) return content ? `${start}>${content}</${name}>` : `${start} />`;
  return joinLines([
    `${start}>`,
    ...(content ? [margin(indent, depth + 1) + content] : []),
    ...children,
    `${margin(indent, depth)}</${name}>`,
  ]);
}
