import { posix } from 'node:path';

import type { ProjectSpec } from '#shared/records/project';

/** What a text says right before it names something that has to be there first. */
const ANNOUNCEMENT =
  /(?<![\p{L}\p{N}_-])(?:depend(?:s|ing)?\s+on|after|requires?|prerequisites?)(?![\p{L}\p{N}_-])/gu;
const MIN_NAME_LENGTH = 3;

const QUOTES = /[`"'*“”„]/g;
/** What may stand before a name, and between it and the next one. */
const OPENING = /[ \t:]*(?:(?:the|an?|both|specs?|files?)[ \t]+)*(?:[\w.-]+\/)*/y;
const ENDING = /(?:\.md)?(?![\p{L}\p{N}_-])(?:[ \t]+specs?\b)?/uy;
const AND = /[ \t]*(?:&|,?[ \t]+and\b)/y;
const COMMA_OR_AND = /[ \t]*(?:&|,(?:[ \t]+and\b)?|[ \t]and\b)/y;

/** Where a sticky pattern ends in a text when it fits there. */
function endOf(pattern: RegExp, text: string, place: number): number | undefined {
  pattern.lastIndex = place;
  return pattern.test(text) ? pattern.lastIndex : undefined;
}

/** Without quotes and emphasis. Of a link to a spec its file is left, of others their words. */
const plain = (text: string): string =>
  text
    .toLowerCase()
    .replace(/\[([^\]\n]*)\]\(([^)\s]*)\)/g, (_, words: string, target: string) =>
      target.endsWith('.md') ? target : words,
    )
    .replace(QUOTES, '');

/**
 * Finds the specs that a text names as its prerequisites, by title or by file name, and gives their ids. All names are
 * looked up at once, so that each text is read once, however many specs there are.
 */
export function explicitReferences(
  specs: readonly Pick<ProjectSpec, 'id' | 'title' | 'fileName'>[],
): (content: string) => Set<string> {
  const names = new Map<string, [name: string, id: string][]>();
  for (const { id, title, fileName } of specs) {
    const baseName = posix.basename(fileName).replace(/\.md$/i, '');
    for (const name of new Set([plain(title), plain(baseName)])) {
      if (name.length < MIN_NAME_LENGTH) continue;
      const beginning = name.slice(0, MIN_NAME_LENGTH);
      names.set(beginning, [...(names.get(beginning) ?? []), [name, id]]);
    }
  }
  /** The specs whose whole name stands there, the longest such name, and where it ends. */
  const namedAt = (text: string, place: number) => {
    let found: { readonly ids: readonly string[]; readonly end: number } | undefined;
    for (const [name, id] of names.get(text.slice(place, place + MIN_NAME_LENGTH)) ?? []) {
      if (!text.startsWith(name, place)) continue;
      const end = endOf(ENDING, text, place + name.length);
      if (end === undefined || end < (found?.end ?? 0)) continue;
      found = { ids: end === found?.end ? [...found.ids, id] : [id], end };
    }
    return found;
  };
  return (content) => {
    const text = plain(content);
    const references = new Set<string>();
    for (const { 0: words, index } of text.matchAll(ANNOUNCEMENT)) {
      // "After the login, the dashboard opens" names one.
      const next = words === 'after' ? AND : COMMA_OR_AND;
      let place: number | undefined = index + words.length;
      while (place !== undefined) {
        const named = namedAt(text, endOf(OPENING, text, place) ?? place);
        for (const id of named?.ids ?? []) references.add(id);
        place = named && endOf(next, text, named.end);
      }
    }
    return references;
  };
}
