/*
 * Converts XML text to JSON text and back, with one recursive walk over the parsed tree in each
 * direction. Both entry points parse first and return a fault under the source format; `written`
 * then runs the writer and turns a RangeError into a fault. The two walks share the prefix and the
 * text key, so a field's name decides whether it becomes an attribute, text or a child.
 */
import {
  type FormatResult,
  joinLines,
  margin,
  written,
} from '#shared/templates/documents/format-result';
import { readJsonKeepingDigits, validateJson } from '#shared/templates/documents/json-document';
import {
  encodeXmlAttribute,
  encodeXmlText,
  layOutElement,
  validateXml,
  xmlName,
  type XmlNode,
} from '#shared/templates/documents/xml-document';
import { isRecord, plainText } from '#shared/workflow/json-value';

/** XML as JSON and back: attributes are fields with a mark in front, text a field of its own. */

export const XML_ATTRIBUTE_PREFIX = '@';
export const XML_TEXT_KEY = '#text';

export function xmlToJson(text: string, indent = 2): FormatResult {
  const reading = validateXml(text);
  if (!reading.ok) return { ...reading, format: 'xml' };
  // Only the root is converted; comments around it, held in `reading.content`, are dropped.
  const document = Object.fromEntries([[reading.root.name, xmlNodeToJson(reading.root)]]);
  return written('json', () => JSON.stringify(document, null, indent), 'xml');
}

/** An element with only text is that text. Children of one name become a list. */
export function xmlNodeToJson(node: XmlNode): unknown {
  if (node.children.length === 0 && node.attributes.size === 0) return node.text;
  const fields = new Map<string, unknown>();
  for (const [name, value] of node.attributes) fields.set(XML_ATTRIBUTE_PREFIX + name, value);
  if (node.text) fields.set(XML_TEXT_KEY, node.text);
  for (const child of node.children) {
    const value = xmlNodeToJson(child);
    const earlier = fields.get(child.name);
    // A converted child is never an array itself, so an array here is a list begun by this loop.
    // Three <b> holding 1, 2 and 3 give "1", then ["1","2"], then ["1","2","3"].
    if (Array.isArray(earlier)) earlier.push(value);
    else fields.set(child.name, fields.has(child.name) ? [earlier, value] : value);
  }
  return Object.fromEntries(fields);
}

export function jsonToXml(text: string, rootName = 'root', indent = 2): FormatResult {
  const reading = validateJson(text);
  if (!reading.ok) return { ...reading, format: 'json' };
  // Needs the validation above, because this second parse catches nothing. It keeps
  // 12345678901234567890 as a text, so no digit is rounded.
  const [name, value] = rootOf(readJsonKeepingDigits(text), rootName);
  return written(
    'xml',
    () => `<?xml version="1.0" encoding="UTF-8"?>\n${jsonValueToXml(name, value, indent, 0)}`,
    'json',
  );
}

/** A single field gives its own name to the document, but a document has no two roots. */
function rootOf(value: unknown, rootName: string): [name: string, value: unknown] {
  if (Array.isArray(value)) return [rootName, value.length > 0 ? { item: value } : {}];
  const [field, ...more] = isRecord(value) ? Object.entries(value) : [];
  // {"a":{"b":1}} gets the root <a>, while {"a":[1,2]} stays under `rootName`, since its list
  // would write two <a> side by side.
  const named = field && more.length === 0 && !isOwnContent(field[0]) && !Array.isArray(field[1]);
  return named ? field : [rootName, value];
}

const isOwnContent = (key: string) => key.startsWith(XML_ATTRIBUTE_PREFIX) || key === XML_TEXT_KEY;

export function jsonValueToXml(
  name: string,
  value: unknown,
  indent: number,
  depth: number,
): string {
  const tag = xmlName(name);
  if (value === null) return `${margin(indent, depth)}<${tag} />`;
  if (Array.isArray(value)) {
    // The list has no element of its own: each item repeats the name at the same depth, so nested
    // lists come out flat.
    return joinLines(value.map((item) => jsonValueToXml(name, item, indent, depth)));
  }
  if (!isRecord(value)) {
    return `${margin(indent, depth)}<${tag}>${encodeXmlText(plainText(value))}</${tag}>`;
  }
  const fields = Object.entries(value);
  // `slice(1)` relies on the prefix being one character long.
  const attributes = fields
    .filter(([key]) => key.startsWith(XML_ATTRIBUTE_PREFIX))
    .map(([key, field]) => ` ${xmlName(key.slice(1))}="${encodeXmlAttribute(plainText(field))}"`);
  const children = fields
    .filter(([key]) => !isOwnContent(key))
    .map(([key, field]) => jsonValueToXml(key, field, indent, depth + 1));
  const text = Object.hasOwn(value, XML_TEXT_KEY) ? plainText(value[XML_TEXT_KEY]) : '';
  return layOutElement(tag, attributes.join(''), text, children, indent, depth);
}
