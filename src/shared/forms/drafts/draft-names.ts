/** A part of a drafted form, with the names that other parts may use for it, the surest first. */
export interface NamedPart {
  readonly id: string;
  readonly names: readonly unknown[];
}

/** Finds the id of a part by any of its names. A name that nothing has stays as it is. */
export type Resolve = (name: string) => string;

/** Models name a part by its id, its key or its title, and all of these may be written anew. */
export function resolver(parts: readonly NamedPart[]): Resolve {
  const ids = new Map<string, string>();
  const most = Math.max(0, ...parts.map(({ names }) => names.length));
  // A sure name of one part beats a less sure one of another.
  for (let rank = 0; rank < most; rank++) {
    for (const { id, names } of parts) {
      const name = names[rank];
      if ((typeof name === 'string' || typeof name === 'number') && name !== '') {
        if (!ids.has(`${name}`)) ids.set(`${name}`, id);
      }
    }
  }
  return (name) => ids.get(name) ?? name;
}

/** What the names in a draft mean. */
export interface DraftNames {
  readonly field: Resolve;
  readonly section: Resolve;
  readonly page: Resolve;
}
