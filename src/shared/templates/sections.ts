/** Finds the sections of a template: `#each`, `#if` and `#unless`, each up to its closing tag. */

export interface Section {
  readonly kind: string;
  readonly condition: string;
  /** Undefined when the section is never closed; its first tag is then a text like any other. */
  readonly body?: string;
  readonly start: number;
  readonly end: number;
}

/**
 * The tags of sections. One without its closing braces matches as well, up to where they should
 * stand: no later tag can end there either, and a search from each would take too long.
 */
const TAGS =
  /\{\{\s*(?:#(each|if|unless)\b([^}]*)|\/(each|if|unless)\s*|(elseif\s+[^\s}][^}]*|else(?:\s[^}]*)?))(\}\}|)/g;

/** The sections of a template from left to right, without those inside them. */
export function findSections(template: string): Section[] {
  const tags = [...template.matchAll(TAGS)].filter((tag) => tag[5]);
  const ends = pairTags(tags);
  const sections: Section[] = [];
  let cursor = 0;
  tags.forEach((tag, index) => {
    const [text, kind, condition = ''] = tag;
    if (!kind || !/^\s+\S/.test(condition) || tag.index < cursor) return;
    const bodyStart = tag.index + text.length;
    const closing = tags[ends.get(index) ?? -1];
    cursor = closing ? closing.index + closing[0].length : bodyStart;
    sections.push({
      kind,
      condition,
      start: tag.index,
      end: cursor,
      ...(closing && { body: template.slice(bodyStart, closing.index) }),
    });
  });
  return sections;
}

/** Which closing tag belongs to which opening one. Tags of other kinds in between do not count. */
function pairTags(tags: readonly RegExpExecArray[]): Map<number, number> {
  const open = new Map<string, number[]>([
    ['each', []],
    ['if', []],
    ['unless', []],
  ]);
  const pairs = new Map<number, number>();
  tags.forEach(([, opened = '', , closed = ''], index) => {
    open.get(opened)?.push(index);
    const opening = open.get(closed)?.pop();
    if (opening !== undefined) pairs.set(opening, index);
  });
  return pairs;
}

export interface ElseTag {
  readonly index: number;
  readonly tag: string;
  readonly tagEnd: number;
}

/** The first else tag of a section's body that belongs to the section itself. */
export function findTopLevelElse(body: string): ElseTag | undefined {
  let depth = 0;
  for (const match of body.matchAll(TAGS)) {
    const [text, opened, , closed, tag, braces] = match;
    if (!braces) continue;
    if (opened) depth++;
    else if (closed) depth--;
    else if (tag && depth === 0) {
      return { index: match.index, tag: tag.trim(), tagEnd: match.index + text.length };
    }
  }
  return undefined;
}
