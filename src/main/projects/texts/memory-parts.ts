/** A piece of what a project remembers. */
export interface MemoryPart {
  readonly text: string;
  /** The title of the spec whose build wrote it. All else is from people. */
  readonly builtSpec?: string;
}

/**
 * What builds have written, and what people have. A build writes a heading with the title of its spec,
 * and a few lines right below: people may go on after a blank line.
 */
export function memoryParts(memory: string, specTitles: Iterable<string>): MemoryPart[] {
  const titles = new Set(Array.from(specTitles, (title) => title.trim()));
  return memory.split(/\n\s*\n(?=## )/).flatMap((section): MemoryPart[] => {
    const builtSpec = /^## (.*)/.exec(section)?.[1]?.trim();
    if (builtSpec === undefined || !titles.has(builtSpec)) return [{ text: section }];
    const end = section.search(/\n\s*\n/);
    if (end < 0) return [{ text: section, builtSpec }];
    const added = section.slice(end).trim();
    return [{ text: section.slice(0, end), builtSpec }, ...(added ? [{ text: added }] : [])];
  });
}

export const joinParts = (parts: readonly MemoryPart[]): string =>
  parts
    .map(({ text }) => text)
    .join('\n\n')
    .trim();
