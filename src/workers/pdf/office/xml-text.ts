import { decodeReferences } from '#shared/templates/character-references';

const CHARACTERS = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
]);

export const decodeXml = (text: string): string =>
  decodeReferences(text, (name) => CHARACTERS.get(name));

/** What stands between each opening text and the next closing one. */
export function* between(xml: string, opening: string, closing: string): Generator<string> {
  for (let start = xml.indexOf(opening); start >= 0;) {
    const from = start + opening.length;
    const end = xml.indexOf(closing, from);
    if (end < 0) return;
    yield xml.slice(from, end);
    start = xml.indexOf(opening, end + closing.length);
  }
}

interface Tag {
  readonly name: string;
  /** It ends an element; one that is empty begins and ends it. */
  readonly closes: boolean;
  readonly isEmpty: boolean;
  readonly attributes: string;
  readonly start: number;
  readonly end: number;
}

/** The tags of these names ("a|b") in their order, whatever prefix the file gives them. */
export function* tagsOf(xml: string, names: string): Generator<Tag> {
  const pattern = new RegExp(`<(/?)(?:\\w+:)?(${names})((?:[\\s/][^<>]*)?)>`, 'g');
  for (const { 0: tag, 1: slash, 2: name = '', 3: attributes = '', index } of xml.matchAll(
    pattern,
  )) {
    const isEmpty = attributes.endsWith('/');
    yield {
      name,
      closes: slash === '/',
      isEmpty,
      attributes,
      start: index,
      end: index + tag.length,
    };
  }
}
