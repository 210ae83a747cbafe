import { posix } from 'node:path';

import type { ProjectSpec } from '#shared/records/project';

/** What a text says before it names something that has to be there first. */
const ANNOUNCEMENT = /depend\s+on|depends on|after|requires?|prerequisite/g;
/** How far behind that the name may stand, on the same line. */
const REACH = 120;
const MIN_NAME_LENGTH = 3;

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
    for (const name of new Set([title.toLowerCase(), baseName.toLowerCase()])) {
      if (name.length < MIN_NAME_LENGTH) continue;
      const beginning = name.slice(0, MIN_NAME_LENGTH);
      const same = names.get(beginning) ?? [];
      names.set(beginning, [...same, [name, id]]);
    }
  }
  return (content) => {
    const text = content.toLowerCase();
    const found = new Set<string>();
    let searched = 0;
    for (const { 0: words, index } of text.matchAll(ANNOUNCEMENT)) {
      const start = index + words.length;
      const lineEnd = text.indexOf('\n', start);
      const end = Math.min(start + REACH, lineEnd < 0 ? text.length : lineEnd);
      for (let place = Math.max(start, searched); place <= end; place++) {
        for (const [name, id] of names.get(text.slice(place, place + MIN_NAME_LENGTH)) ?? []) {
          if (text.startsWith(name, place)) found.add(id);
        }
      }
      searched = Math.max(searched, end + 1);
    }
    return found;
  };
}
