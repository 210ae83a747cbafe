/** A tag in a text that may be anything: read tolerantly, and not as a parser of pages would. */
export interface Tag {
  readonly name: string;
  readonly isClosing: boolean;
  /** Has no content: it ends itself, or is of a kind that never has any. */
  readonly isEmpty: boolean;
  /** Such as a doctype. */
  readonly isDeclaration: boolean;
  readonly start: number;
  /** The place after its ">". */
  readonly end: number;
}

const EMPTY = new Set(
  'area base br col embed hr img input link meta param source track wbr'.split(' '),
);
const RAW_TEXT = new Set(['script', 'style', 'textarea', 'title']);

/** The next tag at or after a place. Comments, and signs that only look like a tag, are passed over. */
export function nextTag(text: string, from: number): Tag | undefined {
  for (let start = text.indexOf('<', from); start >= 0; start = text.indexOf('<', from)) {
    if (text.startsWith('<!--', start)) {
      const comment = text.indexOf('-->', start + 4);
      if (comment < 0) return undefined;
      from = comment + 3;
      continue;
    }
    const end = tagEnd(text, start + 1);
    if (end < 0) return undefined;
    const inner = text.slice(start + 1, end - 1).trim();
    const name = /^[/!?]?\s*([a-z][\w:-]*)/i.exec(inner)?.[1]?.toLowerCase() ?? '';
    const isDeclaration = /^[!?]/.test(inner);
    if (name || isDeclaration) {
      const isClosing = inner.startsWith('/');
      return {
        name,
        isClosing,
        isEmpty: inner.endsWith('/') || EMPTY.has(name),
        isDeclaration,
        start,
        end,
      };
    }
    from = end;
  }
  return undefined;
}

/** The place after the ">" that ends a tag. One inside a quoted value does not. */
function tagEnd(text: string, from: number): number {
  let quote = '';
  for (let index = from; index < text.length; index++) {
    const character = text.charAt(index);
    if (quote) {
      if (character === quote) quote = '';
    } else if (character === '"' || character === "'") {
      quote = character;
    } else if (character === '>') {
      return index + 1;
    }
  }
  return -1;
}

/** The place after the element that a tag opens, or -1 when it has no end. */
export function elementEnd(text: string, opening: Tag): number {
  if (opening.isDeclaration || opening.isEmpty) return opening.end;
  if (RAW_TEXT.has(opening.name)) return rawTextEnd(text, opening);
  let depth = 1;
  for (let tag = nextTag(text, opening.end); tag;) {
    let from = tag.end;
    if (!tag.isDeclaration && !tag.isEmpty) {
      if (tag.name === opening.name) depth += tag.isClosing ? -1 : 1;
      if (depth === 0) return tag.end;
      if (!tag.isClosing && RAW_TEXT.has(tag.name)) from = rawTextEnd(text, tag);
      if (from < 0) return -1;
    }
    tag = nextTag(text, from);
  }
  return -1;
}

function rawTextEnd(text: string, { name, end }: Tag): number {
  const closing = new RegExp(`</${name}`, 'gi');
  closing.lastIndex = end;
  const match = closing.exec(text);
  const tag = match && nextTag(text, match.index);
  return tag?.isClosing && tag.name === name ? tag.end : -1;
}
